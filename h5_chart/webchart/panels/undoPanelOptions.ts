/** How changes of a chart's look are undone and repeated: its switches, colours and bar display, and a whole template. */
import { getXValueByIdx, webChart_ChangePanelRateLevel } from '../axes/viewport'
import { bothWays, type Difference, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { _webchart_obj_copy } from '../objects/drawObj'
import { webChart_CalcAllIndexData } from '../objects/indicatorResults'
import type { _PanelParam } from '../state/records'
import { webchart_show_mainPanel_volumn } from './footVolume'
import { set_webchartBackground_logoColor_textColor, showSavedTheme } from './theme'
import { deleteObjects, putAllBack } from './undoObjects'

const { methods } = webchart_history_center

/** Writes fields onto a main panel and brings what depends on them in line: volume bars, colours around the chart, results. */
function setPanelFields(panel: _PanelParam, values: Difference['from']): void {
  Object.assign(panel, _webchart_obj_copy(values, true))
  if ('volume_visibility' in values) webchart_show_mainPanel_volumn(panel)
  if ('_themeOption' in values) set_webchartBackground_logoColor_textColor(panel)
  if ('k_line_type' in values) webChart_CalcAllIndexData(panel.name)
}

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
  setPanelFields(panel, values)
  if ('_themeOption' in values) showSavedTheme(panel)
}

methods[HISTORY_EVENTS.K_LINE_OPTION_CHANGE] = bothWays((step, side) =>
  setPanelFields(step.mainPanel, step.changes[side]),
)
methods[HISTORY_EVENTS.CHANGE_THEME_SETTING] = {
  undo: ({ mainPanel, changes }) => showKeptLook(mainPanel, changes.from),
  redo: ({ mainPanel, changes }) => setPanelFields(mainPanel, changes.to),
}
methods[HISTORY_EVENTS.CHANGE_LINE_STYLE] = bothWays((step, side) =>
  setPanelFields(step.mainPanel, { k_line_type: step.changes[side] }),
)

methods[HISTORY_EVENTS.USE_CHART_TEMP] = {
  undo: ({ mainPanel, changes: { removeAllRecord, brought, panelOptionDiff } }) => {
    deleteObjects(brought)
    if (panelOptionDiff) showKeptLook(mainPanel, panelOptionDiff.from)
    putAllBack(removeAllRecord, mainPanel)
  },
  redo: ({ changes: { fn, fnData } }) => fn(...fnData, false),
}
