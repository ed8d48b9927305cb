/** A sample article and a sample opinion in each language of the news pages, with the symbols that they mention. */
import type { AnalystOrder, NewsAuthor, NewsDetail, StockModel } from '../../news/page/record'
import { sampleTexts } from './texts'

const HOUR = 3_600_000

export const symbols = {
  gold: { stockId: 'SPXAUUSD', symbol: 'XAUUSD', mainType: '101', precision: 2, close: 2391.36, dayBefore: 2384.1 },
  euro: { stockId: 'FXEURUSD', symbol: 'EURUSD', mainType: '102', precision: 5, close: 1.08732, dayBefore: 1.0851 },
  robotics: { stockId: 'STHLDN', symbol: 'HLDN', mainType: '104', precision: 2, close: 48.26, dayBefore: 49.12 },
}
type SymbolName = keyof typeof symbols

const textsOf = (langId: number) => sampleTexts[langId] ?? sampleTexts[0]!

function quoteOf(name: SymbolName) {
  const { close, dayBefore } = symbols[name]
  return { close, change: close - dayBefore, changeRate: close / dayBefore - 1 }
}

function createStock(name: SymbolName, langId: number): StockModel {
  const { stockId, symbol, mainType, precision } = symbols[name]
  const stockName = textsOf(langId).symbols[name]
  return { stockId, symbol, mainType, precision, stockName, ...quoteOf(name) }
}

const authors: NewsAuthor[] = [
  { id: 71, authorType: 1, headImage: { url: 'samples/ines.svg' }, authorName: 'Inês Varela' },
  { id: 72, authorType: 1, headImage: { url: 'samples/tomas.svg' }, authorName: 'Tomas Lindqvist' },
]

export function createArticle(langId: number): NewsDetail {
  const text = textsOf(langId)
  const levelRows = [2412.5, 2391.36, 2368.9].map(
    (price, i) => `<tr><td>${['R1', '●', 'S1'][i]}</td><td>${price.toFixed(2)}</td></tr>`,
  )
  return {
    newsId: 5001,
    memberStatus: 1,
    title: text.title,
    brief: text.summary,
    summary: text.summary,
    content: [
      `<p>${text.lead}</p>`,
      `<p><img src="samples/gold.svg" alt="" width="800" height="450"></p><h4>${text.caption}</h4>`,
      `<h2>${text.heading}</h2><p>${text.secondParagraph}</p>`,
      `<table><tbody>${levelRows.join('')}</tbody></table>`,
      '<video src="samples/ticker.webm" poster="samples/ticker.svg" width="50%" controls></video>',
      '<p><img src="samples/harbour.svg" alt="" width="800" height="400"></p>',
    ].join('\n'),
    pubTime: Date.now() - 3 * HOUR,
    authorList: authors,
    topicColumnList: [{ id: 9, headImage: { url: 'samples/gold.svg' }, authorName: text.symbols.gold }],
    hasCalendar: 1,
    stockModelList: [
      createStock('gold', langId),
      createStock('euro', langId),
      {
        ...createStock('robotics', langId),
        marketStatusMore: 2,
        afterMarketPrice: 48.41,
        afterMarketChangeRate: 0.0031,
      },
    ],
    imageInfoModel: null,
  }
}

export function createOpinion(langId: number): NewsDetail {
  const text = textsOf(langId)
  const { stockId, symbol, mainType, precision, close } = symbols.euro
  const order: AnalystOrder = {
    stockId,
    symbol,
    mainType,
    precision,
    stockName: text.symbols.euro,
    tradeDirection: 1,
    tradeStatus: 2,
    stopPrice: 1.083,
    entryPrice: 1.0855,
    profitPrice: 1.0895,
    entryTime: Date.now() - 6 * HOUR,
    endTime: Date.now() + 48 * HOUR,
    askPrice: close - 0.00002,
    bidPrice: close + 0.00002,
    ...quoteOf('euro'),
  }
  return {
    newsId: 5002,
    title: text.opinionTitle,
    brief: text.opinion,
    content: `<p>${text.opinion}</p>`,
    pubTime: Date.now() - 6 * HOUR,
    authorList: authors.slice(0, 1),
    stockInfo: order,
    serverTime: Date.now(),
  }
}
