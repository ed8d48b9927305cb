/** Every indicator: the files beside this one, and those of the patterns. Each registers itself. */
import * as barSpans from '../profiles/barSpans'
import * as calendarStarts from '../profiles/calendarStarts'
import * as lineEnds from '../profiles/lineEnds'
import * as minuteGate from '../profiles/minuteGate'

export { webchart_kLine_volumnFoot } from './profiles_footprint'

/** What they export comes to the page with them. */
export const pageNames: readonly object[] = [
  barSpans,
  calendarStarts,
  lineEnds,
  minuteGate,
  ...Object.values(import.meta.glob<object>(['./*.ts', './patterns/*.ts', '!./**/*.test.ts'], { eager: true })),
]
