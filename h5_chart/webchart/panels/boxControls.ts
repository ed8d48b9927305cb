/**
 * Creates the controls over a chart: the loading overlays, and the buttons for the newest bar, full screen and the
 * price axis.
 */

import { changeBtnPosition } from '../render/boxButtons'
import { webChart_clearCrossLine } from '../render/crosshair'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'
import { drawOverType, fullScreenMode, webChart_msgType } from '../vocabulary/enumerations'
import {
  webchart_full_svg,
  webchart_loading_svg,
  webchart_toggleFull_svg,
  webchart_toNew_svg,
  yaxis_reset_svg,
} from '../vocabulary/interfacePictures'
import { webChartCancelCurDrawing } from './currentTool'
import { makeButton, makeElement, setVisible } from './elements'
import { enginePictures } from './pictures'
import { webChart_ScrollToNewKLine } from './scrollToNew'

/** Adds the controls of a new main panel to its box. */
export function createChartOperateEle(box: HTMLElement, panel: _PanelParam): void {
  const firstLoad = makeElement('div', 'first-load')
  const loadMore = makeElement('div', 'load-more', webchart_loading_svg)
  loadMore.append(makeElement('span'))
  const reload = makeElement('div', 'reload', `<div><img src="${enginePictures.loading}" alt="" /></div>`)
  for (const overlay of [firstLoad, loadMore, reload]) setVisible(overlay, false)
  Object.assign(parentBoxInfoMap[panel.name], { fLoading: firstLoad, loadMore, reload })

  const toNewestButton = makeButton('to-new', webchart_toNew_svg, () => {
    services.stopInertia()
    webChart_clearCrossLine(panel)
    webChart_ScrollToNewKLine(panel.name)
    webChartCancelCurDrawing(drawOverType.OTHER)
  })
  setVisible(toNewestButton, false)
  const rotateButton = makeButton('toggle-full', webchart_toggleFull_svg, () => requestFullScreenMode(getRotatedMode()))
  const controls = makeElement('div')
  controls.append(firstLoad, loadMore, reload, toNewestButton, rotateButton)
  box.append(controls)

  panel.canvasWrap.append(makeButton('full', webchart_full_svg, () => requestFullScreenMode(fullScreenMode.NONE)))
  changeBtnPosition(panel)
}

function getRotatedMode() {
  if (engine._chartFullScreen === fullScreenMode.HORIZONTAL) return fullScreenMode.VERTICAL
  if (engine._chartFullScreen === fullScreenMode.VERTICAL) return fullScreenMode.HORIZONTAL
  // Outside full screen, the button is hidden.
  return fullScreenMode.NONE
}

/**
 * Asks the page for another full-screen mode. The page may choose a different one, and calls
 * `webChart_ToggleFullScreen`.
 */
function requestFullScreenMode(mode: number): void {
  webChart_sendMsg(webChart_msgType.TOGGLE_FULL_SCREEN, mode)
  webChartCancelCurDrawing(drawOverType.OTHER)
}

/** Adds the button that makes a manually set price scale automatic again. */
export function addResetButton(panel: _PanelParam): void {
  const button = makeButton('reset', yaxis_reset_svg, () => {
    // Despite its name, `fixed` means that the scale is automatic.
    panel.y_axis.fixed = true
    Object.assign(panel, { yOffset: 0, yOffset_prev: 0, _y_scale_ratio: 1 })
    webChart_RedrawPanel(panel)
    setVisible(button, false)
  })
  setVisible(button, false)
  button.style.width = `${panel.y_axis.width}px`
  panel.canvasWrap.append(button)
}
