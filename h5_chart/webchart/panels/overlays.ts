/**
 * Shows overlays on a chart while it loads, and when it has no data. The page calls these functions before and after
 * its requests.
 */
import { getFillColorByLineColor } from '../paint/colours'
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, ParentBoxInfo } from '../state/records'
import { type LoadType, loadType, type NoDataType, noDataType, webChart_msgType } from '../vocabulary/enumerations'
import { webchart_getChartLangStr } from '../vocabulary/symbolTexts'
import { isVisible, makeButton, makeElement, makeTextElement, setVisible } from './elements'
import { enginePictures } from './pictures'

const getBox = (panelName: string): ParentBoxInfo | undefined => parentBoxInfoMap[panelName]

/**
 * Shows one loading overlay, or hides all of them. While the overlay for reloading is visible, calls with a
 * `loadingType` are ignored, so that other requests can't hide it.
 */
export function webChart_ShowLoading(panelName: string, isLoading: boolean, loadingType?: LoadType): void {
  const box = getBox(panelName)
  if (!box) return
  const isReloading = isVisible(box.reload)
  if (isReloading && loadingType) return

  const { fLoading, loadMore, reload } = box
  for (const overlay of [fLoading, loadMore, reload]) setVisible(overlay, false)
  if (!isLoading) return
  if (loadingType === loadType.first && fLoading) {
    const background = webChart_GetPanelParamByName(panelName)?._themeOption.backgroundColor
    // 70 % opaque, so that the previous bars are still faintly visible.
    fLoading.style.background = getFillColorByLineColor(background, 70) ?? ''
    setVisible(fLoading, true)
  }
  if (loadingType === loadType.loadMore && loadMore) {
    // The language may have changed since the chart was opened.
    loadMore.lastElementChild!.textContent = webchart_getChartLangStr('chartLoadMore')
    setVisible(loadMore, true)
  }
  if (loadingType === loadType.reload) setVisible(reload, true)
}

/**
 * Whether the bars of a chart are about to be replaced. Don't create drawings then, because they would belong to the
 * old bars.
 */
export function isReplacingBars(panel: _PanelParam): boolean {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const loadingIndicator = mainPanel && getBox(mainPanel.name)?.fLoading
  return isVisible(loadingIndicator)
}

/** Image and text for each reason why a chart has no data, and whether there is a button to try again. */
const noDataContents = {
  [noDataType.failed]: { picture: 'noNetwork', text: 'loadFailed', retry: true },
  [noDataType.offline]: { picture: 'noNetwork', text: 'networkAnomaly', retry: true },
  [noDataType.noBars]: { picture: 'noData', text: 'noDataInPeriod', retry: false },
  [noDataType.unsupported]: { picture: 'noData', text: 'nonsupportVariety', retry: false },
} as const

/**
 * Covers a chart without data with an image and the reason. `none` removes this overlay. If the chart already shows
 * another reason, that one stays.
 */
export function webChart_ShowNoData(panelName: string, reason: NoDataType): void {
  webChart_ShowLoading(panelName, false)
  const box = getBox(panelName)
  if (!box) return
  const overlay = box.el.querySelector('.no-data')
  if (reason === noDataType.none) {
    box.noDataType = reason
    overlay?.remove()
  } else if (!overlay) {
    box.noDataType = reason
    box.el.append(createNoDataOverlay(panelName, reason))
  }
}

/** Whether the chart shows that its data couldn't be loaded. Trying again may help then. */
export function webChart_HasLoadFailed(panelName: string | undefined): boolean {
  const reason = panelName && getBox(panelName)?.noDataType
  return reason === noDataType.failed || reason === noDataType.offline
}

function createNoDataOverlay(panelName: string, noDataReason: keyof typeof noDataContents): HTMLElement {
  const { picture, text, retry } = noDataContents[noDataReason] ?? noDataContents[noDataType.unsupported]
  const overlay = makeElement('div', 'no-data')
  const image = makeElement('img', 'image')
  const darkPicture = `${picture}_dark` as const
  image.src = enginePictures[engine.global_webchart_is_darkTheme ? darkPicture : picture]
  image.alt = ''
  overlay.append(image, makeTextElement('span', '', webchart_getChartLangStr(text)))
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

/** Shows the source of the data at the bottom of the chart. */
export function webChart_ShowSource(panelName: string, text: string): void {
  getBox(panelName)?.el.append(makeTextElement('div', 'source', text))
}
