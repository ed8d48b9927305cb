/** Shows a news article with the prices of its symbols. */
import {
  clearBlocks,
  createTextLookup,
  showAuthorsAndTime,
  showBody,
  showButtons,
  showRisk,
  showSummary,
  showTitle,
  showTopics,
  type TextLookup,
} from './blocks'
import { div, el, findBlock, mainElement, setChildren, setVisible, span } from './dom'
import { getpageHeight } from './height'
import { ENGLISH } from './languages'
import { applyLook, type LookOptions, setPageLanguage } from './look'
import { parseNumber, priceText, rateText } from './numbers'
import { buildParts, tryBuild } from './parts'
import { findPriceElements } from './quotes'
import type { NewsColorScheme, NewsDetail, StockModel } from './record'
import { acceptQuotes, PHONE_TYPE, page } from './state'
import { NULL_CELL } from './texts'

/** The value of `showNewsType` for articles that show their source before the time. */
const SOURCE_FIRST = 6
/** The value of `marketStatusMore` before the market opens. */
const PRE_MARKET = 1

interface ArticleOptions extends LookOptions {
  news: NewsDetail | null
  phoneType: number
  utc: number
  showRisk: unknown
  seg1?: string
  seg2?: string
  minHeight?: number
}

/**
 * Shows an article. The host calls this function at the end of the page file, and may call it again.
 * - `width`: the width of the page in px. If it is 0, the page measures its width.
 * - `showRisk`: whether to show the risk notice, and also the buttons.
 * - `seg1`, `seg2`: the last parts of the share link.
 * - `_imgArg`: has no effect.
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
  renderArticle({ width, news, phoneType, langId, utc, showRisk, fontLevel, dark, colors, seg1, seg2, minHeight })
}

function renderArticle(options: ArticleOptions): void {
  const { news, langId } = options
  page.phoneType = options.phoneType
  page.UTC = options.utc
  page.langId = langId
  setPageLanguage(langId)
  if (!news) {
    setVisible(mainElement(), false)
    return
  }
  applyLook(options)

  // Only records of type 1, or without a type, are articles. For all others, the page stays empty.
  const isArticle = (news.type ?? 1) === 1
  mainElement().classList.toggle('nosep', isArticle)
  setVisible(findBlock('nospcnews')!, isArticle)
  clearBlocks()
  if (!isArticle) return

  const textOf = createTextLookup(langId)
  const source = news.showNewsType === SOURCE_FIRST ? news.source : undefined
  const steps = [
    () => showAuthorsAndTime(news, langId, source, memberBadge(news, langId)),
    () => showTopics(news.topicColumnList, textOf),
    () => showCalendarTip(news, textOf),
    () => showTitle(news.title),
    () => showSummary(news.summary, textOf),
    () => showStocks(news.stockModelList, textOf),
    () => showBody(news.content),
  ]
  if (options.showRisk) {
    steps.push(
      () => showRisk(textOf),
      () => showButtons(news, langId, ['news-detail', news.newsId, options.seg1, options.seg2]),
    )
  }
  for (const step of steps) tryBuild(step)
  findPriceElements()
  getpageHeight(options.minHeight, news.newsId)
}

function memberBadge({ memberStatus, selectionStatus }: NewsDetail, langId: number): HTMLElement | undefined {
  if (memberStatus !== 1 && selectionStatus !== 1) return undefined
  // A host on an iPhone keeps all files in one folder.
  const folder = page.phoneType === PHONE_TYPE.IOS ? '' : 'image/'
  const fileName = langId === ENGLISH ? 'member_en.svg' : 'member_cn.svg'
  return el('img', 'news_viplogo', { src: folder + fileName, alt: '' })
}

function showCalendarTip({ hasCalendar }: NewsDetail, textOf: TextLookup): void {
  const [tip, link] = [textOf('news_tip_calendar_text1'), textOf('news_tip_calendar_text2')]
  if (hasCalendar !== 1 || tip === NULL_CELL) return
  const [textBefore, textAfter] = tip.split('{0}')
  setChildren(
    findBlock('calendar_app')!,
    div('calendar_box', textBefore, el('span', 'calendar_href', { role: 'link' }, link), textAfter),
  )
}

function showStocks(stocks: StockModel[] | null | undefined, textOf: TextLookup): void {
  const boxes = buildParts(stocks, (stock) => {
    // Skips symbols without an id: they have no quotes, and the host couldn't open them after a tap.
    if (!stock.stockId) return undefined
    const box = stockBox(stock, textOf)
    acceptQuotes(String(stock.stockId))
    return box
  })
  setChildren(findBlock('stock_box_app')!, boxes.length > 0 && div('stock_boxs', ...boxes))
}

const NUMBER_CLASSES = 'denkuan ltr_arlang'

function stockBox(stock: StockModel, textOf: TextLookup): HTMLElement {
  const { stockId, symbol, stockName, mainType, precision, close, changeRate } = stock
  const change = parseNumber(stock.change) ?? 0
  const trendClass = change > 0 ? ' risecolor' : change < 0 ? ' fallcolor' : ''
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
        span(`close ${NUMBER_CLASSES}`, priceText(close, precision)),
        span(`rate ${NUMBER_CLASSES}${trendClass}`, rateText(changeRate)),
      ),
      !['', '0'].includes(String(stock.marketStatusMore ?? '')) && extendedHoursBox(stock, textOf),
    ),
  )
}

function extendedHoursBox(stock: StockModel, textOf: TextLookup): HTMLElement {
  const [price, rate, label] =
    Number(stock.marketStatusMore) === PRE_MARKET
      ? ([stock.preMarketPrice, stock.preMarketChangeRate, 'market_front_post_short'] as const)
      : ([stock.afterMarketPrice, stock.afterMarketChangeRate, 'market_after_post_short'] as const)
  return div(
    'symbol_other',
    span(`close ${NUMBER_CLASSES}`, priceText(price, stock.precision)),
    div('rate_box', span(`rate ${NUMBER_CLASSES}`, rateText(rate)), span('rate_text', textOf(label))),
  )
}

/** Returns the text that shows a symbol's code. At present, this is the code itself. */
export const symbolStr = (symbol: string) => symbol
