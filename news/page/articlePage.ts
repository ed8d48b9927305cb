/** The article page: one news article with the symbols it is about. */
import {
  clearBlocks,
  showBody,
  showButtons,
  showPublication,
  showRisk,
  showSummary,
  showTitle,
  showTopics,
  type Text,
  textsIn,
} from './blocks'
import { div, el, fill, frameBlock, mainElement, show, span } from './dom'
import { getpageHeight } from './height'
import { ENGLISH } from './languages'
import { applyLook, type Look, setPageLanguage } from './look'
import { numberIn, priceText, rateText } from './numbers'
import { partsFrom, standAlone } from './parts'
import { findPriceCells } from './quotes'
import type { NewsColorScheme, NewsDetail, StockModel } from './record'
import { followQuotes, PHONE_TYPE, page } from './state'
import { NULL_CELL } from './texts'

const SOURCE_FIRST = 6
const PRE_MARKET = 1

interface ArticleCall extends Look {
  news: NewsDetail | null
  phoneType: number
  utc: number
  showRisk: unknown
  seg1?: string
  seg2?: string
  minHeight?: number
}

/**
 * The host's start call, in its order of arguments. With a `width` of 0, the page takes its own. Without `showRisk`, the buttons
 * are left out, too. `seg1` and `seg2` end the link that a reader shares. Nothing reads `_imgArg`.
 */
export function setHtmlText(
  width: number | undefined,
  news: NewsDetail | null,
  phoneType: number,
  langId: number,
  utc: number,
  showRisk: unknown,
  _imgArg: unknown,
  fontLevel: number,
  dark: number | undefined,
  colors: NewsColorScheme,
  seg1?: string,
  seg2?: string,
  minHeight?: number,
): void {
  render({ width, news, phoneType, langId, utc, showRisk, fontLevel, dark, colors, seg1, seg2, minHeight })
}

function render(call: ArticleCall): void {
  const { news, langId } = call
  page.phoneType = call.phoneType
  page.UTC = call.utc
  page.langId = langId
  setPageLanguage(langId)
  if (!news) {
    show(mainElement(), false)
    return
  }
  applyLook(call)

  // A record of another type has no article; what an earlier render left must not stand in for it.
  const isArticle = (news.type ?? 1) === 1
  mainElement().classList.toggle('nosep', isArticle)
  show(frameBlock('nospcnews')!, isArticle)
  clearBlocks()
  if (!isArticle) return

  const text = textsIn(langId)
  const source = news.showNewsType === SOURCE_FIRST ? news.source : undefined
  const blocks = [
    () => showPublication(news, langId, source, memberBadge(news, langId)),
    () => showTopics(news.topicColumnList, text),
    () => showCalendarTip(news, text),
    () => showTitle(news.title),
    () => showSummary(news.summary, text),
    () => showStocks(news.stockModelList, text),
    () => showBody(news.content),
  ]
  if (call.showRisk) {
    blocks.push(
      () => showRisk(text),
      () => showButtons(news, langId, ['news-detail', news.newsId, call.seg1, call.seg2]),
    )
  }
  for (const block of blocks) standAlone(block)
  findPriceCells()
  getpageHeight(call.minHeight, news.newsId)
}

/** An iPhone host keeps all its files in one folder. */
function memberBadge({ memberStatus, selectionStatus }: NewsDetail, langId: number): HTMLElement | undefined {
  if (memberStatus !== 1 && selectionStatus !== 1) return undefined
  const folder = page.phoneType === PHONE_TYPE.IOS ? '' : 'image/'
  const file = langId === ENGLISH ? 'member_en.svg' : 'member_cn.svg'
  return el('img', 'news_viplogo', { src: folder + file, alt: '' })
}

function showCalendarTip({ hasCalendar }: NewsDetail, text: Text): void {
  const [tip, link] = [text('news_tip_calendar_text1'), text('news_tip_calendar_text2')]
  if (hasCalendar !== 1 || tip === NULL_CELL) return
  const [before, after] = tip.split('{0}')
  fill(
    frameBlock('calendar_app')!,
    div('calendar_box', before, el('span', 'calendar_href', { role: 'link' }, link), after),
  )
}

function showStocks(stocks: StockModel[] | null | undefined, text: Text): void {
  const boxes = partsFrom(stocks, (stock) => {
    // Without an id a symbol has neither quotes nor a page to open.
    if (!stock.stockId) return undefined
    const box = stockBox(stock, text)
    followQuotes(String(stock.stockId))
    return box
  })
  fill(frameBlock('stock_box_app')!, boxes.length > 0 && div('stock_boxs', ...boxes))
}

const NUMBER = 'denkuan ltr_arlang'

function stockBox(stock: StockModel, text: Text): HTMLElement {
  const { stockId, symbol, stockName, mainType, precision, close, changeRate } = stock
  const change = numberIn(stock.change) ?? 0
  const trend = change > 0 ? ' risecolor' : change < 0 ? ' fallcolor' : ''
  return el(
    'div',
    `stock_box app_stock stock_box${String(stockId).toLowerCase()}`,
    {
      'data-mainType': mainType,
      'data-id': stockId,
      'data-symbol': symbol,
      'data-precision': precision,
      'data-close': close,
    },
    div('symbol_name', symbolStr(symbol), stockName && `(${stockName})`),
    div(
      'symbol_infor',
      div(
        'symbol_now',
        span(`close ${NUMBER}`, priceText(close, precision)),
        span(`rate ${NUMBER}${trend}`, rateText(changeRate)),
      ),
      !['', '0'].includes(String(stock.marketStatusMore ?? '')) && extendedHours(stock, text),
    ),
  )
}

function extendedHours(stock: StockModel, text: Text): HTMLElement {
  const [price, rate, label] =
    Number(stock.marketStatusMore) === PRE_MARKET
      ? ([stock.preMarketPrice, stock.preMarketChangeRate, 'market_front_post_short'] as const)
      : ([stock.afterMarketPrice, stock.afterMarketChangeRate, 'market_after_post_short'] as const)
  return div(
    'symbol_other',
    span(`close ${NUMBER}`, priceText(price, stock.precision)),
    div('rate_box', span(`rate ${NUMBER}`, rateText(rate)), span('rate_text', text(label))),
  )
}

/** The display form of a symbol's code. */
export const symbolStr = (symbol: string) => symbol
