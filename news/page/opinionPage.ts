/** The analyst page: an article around one trade opinion. */
import {
  clearBlocks,
  showBody,
  showButtons,
  showPublication,
  showRisk,
  showSummary,
  showTitle,
  showTopics,
  textsIn,
} from './blocks'
import { doAnalystQua } from './card'
import { mainElement, show } from './dom'
import { getpageHeight } from './height'
import { applyLook, type Look, setPageLanguage } from './look'
import { standAlone } from './parts'
import { findPriceCells } from './quotes'
import type { NewsColorScheme, NewsDetail } from './record'
import { page } from './state'

interface OpinionCall extends Look {
  news: NewsDetail | null
  phoneType: number
  utc: number
  pointPip: number
  seg1?: string
  seg2?: string
  minHeight?: number
}

/** The host's start call. Its order of arguments is not that of an article. */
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

function render(call: OpinionCall): void {
  const { news, langId } = call
  page.langId = langId
  page.UTC = call.utc
  page.point_pip = call.pointPip
  if (!news) {
    show(mainElement(), false)
    return
  }
  applyLook(call)
  setPageLanguage(langId)
  page.phoneType = call.phoneType
  mainElement().classList.add('nosep')

  const text = textsIn(langId)
  const blocks = [
    () => showPublication(news, langId),
    () => showTopics(news.topicColumnList, text),
    () => showTitle(news.title),
    () => showSummary(news.summary, text),
    () => showBody(news.content),
    () => doAnalystQua(news, langId),
    () => showRisk(text),
    () => showButtons(news, langId, ['analyst-article', news.newsId, call.seg1, call.seg2]),
  ]
  clearBlocks()
  for (const block of blocks) standAlone(block)
  findPriceCells()
  getpageHeight(call.minHeight, news.newsId)
}
