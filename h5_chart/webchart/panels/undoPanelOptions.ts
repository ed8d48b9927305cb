/** How changes of a chart's look are undone and repeated: its switches, colours and bar display, and a whole template. */
import { getXValueByIdx, webChart_ChangePanelRateLevel } from '../axes/viewport'
import { bothWays, type Difference, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import type { _PanelParam } from '../state/records'
import { putPanelFields } from './assignFields'
import { showSavedTheme } from './theme'
import { deleteObjects, putAllBack } from './undoObjects'

const { methods } = webchart_history_center

/**
 * Gives a main panel a look that was kept. The page may have changed between light and dark since, and the width of a bar: the
 * newest one stays in its place, and when it is out of sight, what stands at the right edge.
 */
export function showKeptLook(panel: _PanelParam, values: Difference['from']): void {
  const { rateLevel } = values
  if (typeof rateLevel === 'number') {
    const newest = panel.xOffset > 0 ? -1 : panel.x + getXValueByIdx(0, panel)
    webChart_ChangePanelRateLevel(panel, false, newest, { rateLevel })
  }
  putPanelFields(panel, values)
  if ('_themeOption' in values) showSavedTheme(panel)
}

methods[HISTORY_EVENTS.K_LINE_OPTION_CHANGE] = bothWays((step, side) =>
  putPanelFields(step.mainPanel, step.changes[side]),
)
methods[HISTORY_EVENTS.CHANGE_THEME_SETTING] = {
  undo: ({ mainPanel, changes }) => showKeptLook(mainPanel, changes.from),
  redo: ({ mainPanel, changes }) => putPanelFields(mainPanel, changes.to),
}
/** The footprint takes its settings along, and brings them back. */
methods[HISTORY_EVENTS.CHANGE_LINE_STYLE] = bothWays(({ mainPanel, changes }, side) => {
  const { _volume_foot_option = changes.footprint } = mainPanel
  changes.footprint = _volume_foot_option
  putPanelFields(mainPanel, { k_line_type: changes[side], ...(_volume_foot_option && { _volume_foot_option }) })
})

methods[HISTORY_EVENTS.USE_CHART_TEMP] = {
  undo: ({ mainPanel, changes: { removeAllRecord, brought, panelOptionDiff } }) => {
    deleteObjects(brought)
    if (panelOptionDiff) showKeptLook(mainPanel, panelOptionDiff.from)
    putAllBack(removeAllRecord, mainPanel)
  },
  redo: ({ changes: { fn, fnData } }) => fn(...fnData, false),
}
