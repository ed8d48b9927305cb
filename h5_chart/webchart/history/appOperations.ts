/** Operations that the app performs: an entry carries the function that does them, told not to record again. */
import type { _PanelParam } from '../state/records'
import { bothWays, HISTORY_EVENTS, type HistoryChanges, type HistoryKind, type HistoryMethods } from './entries'
import { webchart_history_center } from './log'

const { methods } = webchart_history_center

methods[HISTORY_EVENTS.HABIT_SETTING_CHANGE] = bothWays(({ changes }, side) => changes.fn(changes[side], false))
methods[HISTORY_EVENTS.CHANGE_REINSTATEMENT_RIGHT] = bothWays(({ changes }, side) => changes.fn(changes[side], false))
methods[HISTORY_EVENTS.CHANGE_STOCK] = bothWays(({ changes }, side) => changes.fn(changes[side], changes.noSync, false))
methods[HISTORY_EVENTS.CHANGE_PERIOD] = bothWays(({ changes }, side) => changes.fn({ name: changes[side] }, false))
methods[HISTORY_EVENTS.CHANGE_MAIN_PANEL_OPTION] = bothWays(({ changes: { fn, key } }) => fn(key, true))
methods[HISTORY_EVENTS.CHANGE_K_LINE_EVENT_TOGGLE] = bothWays(({ changes: { fn, item } }) => fn(undefined, item, true))

methods[HISTORY_EVENTS.CHANGE_OTHER_WINDOW_INDEX_TYPE_ORDER] = bothWays(({ mainPanel, panel, changes }, side) => {
  const place = panel ? mainPanel.child.indexOf(panel) : -1
  if (!panel || place < 0) return
  // The main panel counts as the first.
  changes.fn(panel, side === 'from' ? -changes.sortType : changes.sortType, place + 1, true)
})

methods[HISTORY_EVENTS.CHANGE_IN_INDEX_MANAGE] = bothWays(({ mainPanel, changes }, side) => {
  for (const change of changes)
    applyPart(change.type, change, change.name, mainPanel, side === 'from' ? 'undo' : 'redo')
})

/** Has the app do something as a step for undo, in the very way in which redo will do it again. */
export function performStep<Kind extends HistoryKind>(
  panel: _PanelParam,
  type: Kind,
  changes: HistoryChanges[Kind],
): void {
  webchart_history_center.set(panel.name, undefined, type, changes)
  applyPart(type, changes, undefined, panel, 'redo')
}

function applyPart<Kind extends HistoryKind>(
  type: Kind,
  changes: HistoryChanges[Kind],
  objectName: string | undefined,
  mainPanel: _PanelParam,
  direction: 'undo' | 'redo',
): void {
  const kind: HistoryMethods<Kind> | undefined = methods[type]
  kind?.[direction]({ objectName, belong: mainPanel.name, changes, mainPanel, panel: mainPanel })
}
