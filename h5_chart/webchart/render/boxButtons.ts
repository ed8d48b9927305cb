/** The buttons that stand beside the price axis, and move with its width. */
import { engine, parentBoxInfoMap } from '../state/engine'
import { extraPriceAxes, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { fullScreenMode } from '../vocabulary/enumerations'

/** Distance of the buttons from the price axis, px. */
export const buttonGap = 10

/** The button that ends a price scale set by hand. */
export function showResetButton({ canvasWrap }: _PanelParam): void {
  const reset = canvasWrap.querySelector<HTMLElement>('.reset')
  if (reset) reset.style.display = 'flex'
}

export function changeBtnPosition(panel: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const box = mainPanel && parentBoxInfoMap[mainPanel.name]?.el
  if (!box) return
  const { width } = mainPanel.y_axis
  const besideAxis =
    engine._chartFullScreen === fullScreenMode.HORIZONTAL ? '.to-new, .full, .toggle-full' : '.to-new, .full'
  for (const button of box.querySelectorAll<HTMLElement>(besideAxis)) button.style.right = `${width + buttonGap}px`
  // Additional price axes stand right of the panels' own labels.
  const column = width / (extraPriceAxes(mainPanel).length + 1)
  for (const { canvasWrap } of [mainPanel, ...mainPanel.child]) {
    const reset = canvasWrap?.querySelector<HTMLElement>('.reset')
    if (reset) Object.assign(reset.style, { width: `${column}px`, right: `${width - column}px` })
  }
}
