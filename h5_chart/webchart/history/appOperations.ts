/**
 * Undo and redo of operations that the page performs, such as a change of symbol or period. The log entry of such
 * an operation contains the page's function that performs it. Undo and redo call this function with a flag, so
 * that it adds no new entry.
 */
import type { _PanelParam } from '../state/records'
import { HISTORY_EVENTS, type HistoryChanges, type HistoryKind, type HistoryMethods, undoAndRedo } from './entries'
import { webchart_history_center } from './log'

const { methods } = webchart_history_center

methods[HISTORY_EVENTS.HABIT_SETTING_CHANGE] = undoAndRedo(({ changes }, side) => changes.fn(changes[side], false))
methods[HISTORY_EVENTS.CHANGE_REINSTATEMENT_RIGHT] = undoAndRedo(({ changes }, side) =>
  changes.fn(changes[side], false),
)
methods[HISTORY_EVENTS.CHANGE_STOCK] = undoAndRedo(({ changes }, side) =>
  changes.fn(changes[side], changes.noSync, false),
)
methods[HISTORY_EVENTS.CHANGE_PERIOD] = undoAndRedo(({ changes }, side) => changes.fn({ name: changes[side] }, false))
// The next two functions toggle a setting, so undo and redo are the same call.
methods[HISTORY_EVENTS.CHANGE_MAIN_PANEL_OPTION] = undoAndRedo(({ changes: { fn, key } }) => fn(key, true))
methods[HISTORY_EVENTS.CHANGE_K_LINE_EVENT_TOGGLE] = undoAndRedo(({ changes: { fn, item } }) =>
  fn(undefined, item, true),
)

methods[HISTORY_EVENTS.CHANGE_OTHER_WINDOW_INDEX_TYPE_ORDER] = undoAndRedo(({ mainPanel, panel, changes }, side) => {
  const index = panel ? mainPanel.child.indexOf(panel) : -1
  if (!panel || index < 0) return
  // Positions start at 1, because the main panel has position 0.
  changes.fn(panel, side === 'from' ? -changes.sortType : changes.sortType, index + 1, true)
})

methods[HISTORY_EVENTS.CHANGE_IN_INDEX_MANAGE] = undoAndRedo(({ mainPanel, changes }, side) => {
  const direction = side === 'from' ? 'undo' : 'redo'
  for (const change of changes) applyChange(change.type, change, change.name, mainPanel, direction)
})

/** Records an operation in the undo log and performs it, with the same code that redo will use. */
export function performAndRecord<Kind extends HistoryKind>(
  panel: _PanelParam,
  type: Kind,
  changes: HistoryChanges[Kind],
): void {
  webchart_history_center.set(panel.name, undefined, type, changes)
  applyChange(type, changes, undefined, panel, 'redo')
}

function applyChange<Kind extends HistoryKind>(
  type: Kind,
  changes: HistoryChanges[Kind],
  objectName: string | undefined,
  mainPanel: _PanelParam,
  direction: 'undo' | 'redo',
): void {
  const operation: HistoryMethods<Kind> | undefined = methods[type]
  // These operations are never those of a sub-panel, so `panel` is the main panel, too.
  operation?.[direction]({ objectName, belong: mainPanel.name, changes, mainPanel, panel: mainPanel })
}
