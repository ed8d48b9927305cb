/** Positions the buttons beside the price axis, which move when the width of the axis changes. */
import { engine, parentBoxInfoMap } from '../state/engine'
import { extraAxisPanelsOf, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { fullScreenMode } from '../vocabulary/enumerations'

/** Distance between the buttons and the price axis in px. */
export const buttonGap = 10

/** Shows the button that ends a manual price scale. */
export function showResetButton({ canvasWrap }: _PanelParam): void {
  const button = canvasWrap.querySelector<HTMLElement>('.reset')
  if (button) button.style.display = 'flex'
}

/** Moves the buttons of a chart to the left edge of its price axis. */
export function changeBtnPosition(panel: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const chartBox = mainPanel && parentBoxInfoMap[mainPanel.name]?.el
  if (!chartBox) return
  const { width } = mainPanel.y_axis
  // In landscape, the full-screen button must not cover the price axis. Otherwise, the stylesheet places it.
  const isHorizontal = engine._chartFullScreen === fullScreenMode.HORIZONTAL
  const selector = isHorizontal ? '.to-new, .full, .toggle-full' : '.to-new, .full'
  for (const button of chartBox.querySelectorAll<HTMLElement>(selector)) button.style.right = `${width + buttonGap}px`
  // The reset button is as wide as the panel's own labels. Additional price axes are to the right of these labels.
  const columnWidth = width / (extraAxisPanelsOf(mainPanel).length + 1)
  for (const { canvasWrap } of [mainPanel, ...mainPanel.child]) {
    const resetButton = canvasWrap?.querySelector<HTMLElement>('.reset')
    if (!resetButton) continue
    resetButton.style.width = `${columnWidth}px`
    resetButton.style.right = `${width - columnWidth}px`
  }
}
