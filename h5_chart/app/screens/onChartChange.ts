/** Keeps an open screen true to the chart, which undo or a finger may change beside it. */
import { onScopeDispose } from 'vue'
import { webChart_msgType, webChart_registerMsgHandler } from '../../webchart/engine'

/** One screen may still be closing when the next is already open. */
const readers = new Set<() => void>()
webChart_registerMsgHandler('openScreens', (type) => {
  if (type === webChart_msgType.TOOL_DRAW_CUD) for (const read of readers) read()
})

/** Calls this on every change of the chart, for as long as the component lives. */
export function onChartChange(read: () => void): void {
  readers.add(read)
  onScopeDispose(() => readers.delete(read))
}
