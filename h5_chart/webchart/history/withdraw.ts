/** Takes a step out of the operation log of which nothing is left: whoever recorded it has put everything back since. */
import { webchart_history_center } from './log'

/** `changes`: those that were recorded. */
export function withdrawStep(mainPanelName: string, changes: object): void {
  const log = webchart_history_center.data[mainPanelName]
  const index = log?.h.findIndex((entry) => entry.changes === changes) ?? -1
  if (index < 0) return
  log.h.splice(index, 1)
  if (index <= log.step) log.step -= 1
  webchart_history_center.changePanel(mainPanelName)
}
