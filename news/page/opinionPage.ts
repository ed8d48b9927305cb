/** Shows an article with an analyst's opinion on a trade. */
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
} from './blocks'
import { doAnalystQua } from './card'
import { mainElement, setVisible } from './dom'
import { getpageHeight } from './height'
import { applyLook, type LookOptions, setPageLanguage } from './look'
import { tryBuild } from './parts'
import { findPriceElements } from './quotes'
import type { NewsColorScheme, NewsDetail } from './record'
import { page } from './state'

interface OpinionOptions extends LookOptions {
  news: NewsDetail | null
  phoneType: number
  utc: number
  pointPip: number
  seg1?: string
  seg2?: string
  minHeight?: number
}

/**
 * Shows an opinion. The host calls this function at the end of the page file.
 * `setHtmlText` explains the arguments, but has them in another order. `pointPip` is 1 for results in points, 2 for
 * pips.
 */
export function analystHtmlText(
  width: number | undefined,
  news: NewsDetail | null,
  phoneType: number,
  langId: number,
  utc: number,
  _imgArg: unknown,
  fontLevel: number,
  pointPip: number,
  colors: NewsColorScheme,
  dark?: number,
  seg1?: string,
  seg2?: string,
  minHeight?: number,
): void {
  render({ width, news, phoneType, langId, utc, fontLevel, pointPip, colors, dark, seg1, seg2, minHeight })
}

function render(options: OpinionOptions): void {
  const { news, langId } = options
  page.langId = langId
  page.UTC = options.utc
  page.point_pip = options.pointPip
  if (!news) {
    setVisible(mainElement(), false)
    return
  }
  applyLook(options)
  setPageLanguage(langId)
  page.phoneType = options.phoneType
  mainElement().classList.add('nosep')

  const textOf = createTextLookup(langId)
  const steps = [
    () => showAuthorsAndTime(news, langId),
    () => showTopics(news.topicColumnList, textOf),
    () => showTitle(news.title),
    () => showSummary(news.summary, textOf),
    () => showBody(news.content),
    () => doAnalystQua(news, langId),
    () => showRisk(textOf),
    () => showButtons(news, langId, ['analyst-article', news.newsId, options.seg1, options.seg2]),
  ]
  clearBlocks()
  for (const step of steps) tryBuild(step)
  findPriceElements()
  getpageHeight(options.minHeight, news.newsId)
}
