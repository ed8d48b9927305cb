/** How changes of a chart's look are undone and repeated: its switches, colours and bar display, and a whole template. */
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

/** The page may have changed between light and dark since. */
function setPanelFieldsBack(panel: _PanelParam, values: Difference['from']): void {
  setPanelFields(panel, values)
  if ('_themeOption' in values) showSavedTheme(panel)
}

methods[HISTORY_EVENTS.K_LINE_OPTION_CHANGE] = bothWays((step, side) =>
  setPanelFields(step.mainPanel, step.changes[side]),
)
methods[HISTORY_EVENTS.CHANGE_THEME_SETTING] = {
  undo: ({ mainPanel, changes }) => setPanelFieldsBack(mainPanel, changes.from),
  redo: ({ mainPanel, changes }) => setPanelFields(mainPanel, changes.to),
}
methods[HISTORY_EVENTS.CHANGE_LINE_STYLE] = bothWays((step, side) =>
  setPanelFields(step.mainPanel, { k_line_type: step.changes[side] }),
)

methods[HISTORY_EVENTS.USE_CHART_TEMP] = {
  undo: ({ mainPanel, changes: { removeAllRecord, brought, panelOptionDiff } }) => {
    deleteObjects(brought)
    if (panelOptionDiff) setPanelFieldsBack(mainPanel, panelOptionDiff.from)
    putAllBack(removeAllRecord, mainPanel)
  },
  redo: ({ changes: { fn, fnData } }) => fn(...fnData, false),
}
