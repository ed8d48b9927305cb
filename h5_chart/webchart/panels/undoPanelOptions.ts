/** Undo and redo for the style of a chart: its switches, colours and bar display, and templates. */
import { getXValueByIdx, webChart_ChangePanelRateLevel } from '../axes/viewport'
import { type Difference, HISTORY_EVENTS, undoAndRedo, webchart_history_center } from '../history/log'
import type { _PanelParam } from '../state/records'
import { assignPanelFields } from './assignFields'
import { applyCurrentTheme } from './theme'
import { deleteObjects, restoreAllRemoved } from './undoObjects'

const { methods } = webchart_history_center

/**
 * Gives a main panel a saved style. Its theme is updated if the page has switched between light and dark mode since.
 *
 * If the style has another bar width, the newest bar stays in its place. If that bar isn't visible, the bar at the
 * right edge stays.
 */
export function applySavedStyle(panel: _PanelParam, values: Difference['from']): void {
  const { rateLevel } = values
  if (typeof rateLevel === 'number') {
    // A positive offset means that the newest bar is beyond the right edge. -1 stands for that edge.
    const zoomAnchorX = panel.xOffset > 0 ? -1 : panel.x + getXValueByIdx(0, panel)
    webChart_ChangePanelRateLevel(panel, false, zoomAnchorX, { rateLevel })
  }
  assignPanelFields(panel, values)
  if ('_themeOption' in values) applyCurrentTheme(panel)
}

methods[HISTORY_EVENTS.K_LINE_OPTION_CHANGE] = undoAndRedo((step, side) =>
  assignPanelFields(step.mainPanel, step.changes[side]),
)
methods[HISTORY_EVENTS.CHANGE_THEME_SETTING] = {
  undo: ({ mainPanel, changes }) => applySavedStyle(mainPanel, changes.from),
  redo: ({ mainPanel, changes }) => assignPanelFields(mainPanel, changes.to),
}
/**
 * Keeps the latest footprint settings in the undo step, because the panel has them only while it displays footprints.
 */
methods[HISTORY_EVENTS.CHANGE_LINE_STYLE] = undoAndRedo(({ mainPanel, changes }, side) => {
  const { _volume_foot_option = changes.footprint } = mainPanel
  changes.footprint = _volume_foot_option
  assignPanelFields(mainPanel, { k_line_type: changes[side], ...(_volume_foot_option && { _volume_foot_option }) })
})

methods[HISTORY_EVENTS.USE_CHART_TEMP] = {
  undo: ({ mainPanel, changes: { removeAllRecord, templateObjects, panelOptionDiff } }) => {
    deleteObjects(templateObjects)
    if (panelOptionDiff) applySavedStyle(mainPanel, panelOptionDiff.from)
    restoreAllRemoved(removeAllRecord, mainPanel)
  },
  redo: ({ changes: { fn, fnData } }) => fn(...fnData, false),
}
