/** Codes for types of symbols and orders, and access to the page's texts. */
import { page } from './page'

export const webchart_symbolTypeList = {
  forex: 1,
  cryptos: 3,
  stock: 5,
  commodity_metal: 10,
  commodity_energy: 11,
  commodity_agri: 12,
  commodity_other: 13,
  indices_currency: 14,
  indices_stock: 15,
  indices_cfd: 16,
  indices_other: 17,
} as const

/** How profits of a symbol are calculated. */
export const webchart_stop_calculation = {
  differenctContract: 0,
  differenctContractLeverage: 1,
  differenctContractExponential: 2,
  futuresMode: 3,
  foreignExchangeModel: 4,
  foreignExchangeModelUnleveraged: 5,
} as const

/** Types of orders. 0 and 1 are positions, 2 to 5 pending orders, 6 and 7 deposits and credits. */
export const webchart_orderType_map = {
  buy: 0,
  sell: 1,
  buyLimit: 2,
  sellLimit: 3,
  buyStop: 4,
  sellStop: 5,
  inout: 6,
  income: 7,
} as const

/** Returns the labels of the order types, which are the same in all languages. */
export function webchart_orderType_label(): Record<number, string> {
  return {
    [webchart_orderType_map.buy]: 'Buy',
    [webchart_orderType_map.sell]: 'Sell',
    [webchart_orderType_map.buyLimit]: 'Buy Limit',
    [webchart_orderType_map.sellLimit]: 'Sell Limit',
    [webchart_orderType_map.buyStop]: 'Buy Stop',
    [webchart_orderType_map.sellStop]: 'Sell Stop',
    [webchart_orderType_map.inout]: '存取款（出入金）',
    [webchart_orderType_map.income]: '信用额出/入金',
  }
}

/** Returns the text for the key "chart." + `key`. Uses `defaultText` until the page has provided a translator. */
export function webchart_getChartLangStr(
  key: string,
  params: Readonly<Record<string, unknown>> = {},
  defaultText = '',
): string {
  return page.t ? page.t(`chart.${key}`, params) : defaultText
}
