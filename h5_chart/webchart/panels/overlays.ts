/** What lies over a chart while it loads, and when there is nothing to show. The app calls these around its requests. */
import { getFillColorByLineColor } from '../paint/colours'
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, ParentBoxInfo } from '../state/records'
import { type LoadType, loadType, type NoDataType, noDataType, webChart_msgType } from '../vocabulary/enumerations'
import { webchart_getChartLangStr } from '../vocabulary/symbolTexts'
import { isShown, makeButton, makeElement, makeText, setShown } from './elements'
import { enginePictures } from './pictures'

const box = (panelName: string): ParentBoxInfo | undefined => parentBoxInfoMap[panelName]

/**
 * Shows one loading overlay, or hides them all. While the chart reloads after a failure, only a call without a kind is
 * heard: other requests that begin or end meanwhile don't touch the spinner.
 */
export function webChart_ShowLoading(panelName: string, show: boolean, kind?: LoadType): void {
  const info = box(panelName)
  if (!info || (kind && isShown(info.reload))) return
  for (const overlay of [info.fLoading, info.loadMore, info.reload]) setShown(overlay, false)
  if (!show) return
  if (kind === loadType.first && info.fLoading) {
    const background = webChart_GetPanelParamByName(panelName)?._themeOption.backgroundColor ?? ''
    info.fLoading.style.background = getFillColorByLineColor(background, 70) ?? ''
    setShown(info.fLoading, true)
  }
  if (kind === loadType.loadMore && info.loadMore) {
    // The language may have changed since the chart was opened.
    info.loadMore.lastElementChild!.textContent = webchart_getChartLangStr('chartLoadMore')
    setShown(info.loadMore, true)
  }
  if (kind === loadType.reload) setShown(info.reload, true)
}

/** Whether a chart still shows bars that others will replace: what is drawn on them would belong nowhere. */
export function isFaded(panel: _PanelParam): boolean {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  return isShown(mainPanel && box(mainPanel.name)?.fLoading)
}

/** Its picture, its text, and whether trying again may help. */
const reasons = {
  [noDataType.failed]: { picture: 'noNetwork', text: 'loadFailed', retry: true },
  [noDataType.offline]: { picture: 'noNetwork', text: 'networkAnomaly', retry: true },
  [noDataType.noBars]: { picture: 'noData', text: 'noDataInPeriod', retry: false },
  [noDataType.unsupported]: { picture: 'noData', text: 'nonsupportVariety', retry: false },
} as const

/** Covers a chart without data with a picture and the reason; `none` takes them away. A reason that already shows stays. */
export function webChart_ShowNoData(panelName: string, kind: NoDataType): void {
  webChart_ShowLoading(panelName, false)
  const info = box(panelName)
  if (!info) return
  const shown = info.el.querySelector('.no-data')
  if (kind === noDataType.none) {
    info.noDataType = kind
    shown?.remove()
  } else if (!shown) {
    info.noDataType = kind
    info.el.append(noDataOverlay(panelName, kind))
  }
}

/** Whether the chart says that its data could not be loaded, so that trying again may help. */
export function webChart_HasLoadFailed(panelName: string | undefined): boolean {
  const kind = panelName && box(panelName)?.noDataType
  return kind === noDataType.failed || kind === noDataType.offline
}

function noDataOverlay(panelName: string, kind: keyof typeof reasons): HTMLElement {
  const { picture, text, retry } = reasons[kind] ?? reasons[noDataType.unsupported]
  const overlay = makeElement('div', 'no-data')
  const image = makeElement('img', 'image')
  image.src = enginePictures[engine.global_webchart_is_darkTheme ? (`${picture}_dark` as const) : picture]
  image.alt = ''
  overlay.append(image, makeText('span', '', webchart_getChartLangStr(text)))
  if (retry) {
    const button = makeButton('retry', '', () => {
      webChart_sendMsg(webChart_msgType.RELOAD_DATA)
      webChart_ShowNoData(panelName, noDataType.none)
      webChart_ShowLoading(panelName, true, loadType.reload)
    })
    button.textContent = webchart_getChartLangStr('clickRetry')
    overlay.append(button)
  }
  return overlay
}

/** Names the source of the data at the foot of the chart. */
export function webChart_ShowSource(panelName: string, text: string): void {
  box(panelName)?.el.append(makeText('div', 'source', text))
}
