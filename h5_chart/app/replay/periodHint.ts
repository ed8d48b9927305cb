/** Asks the trader before a replay goes on in another period. */
import { openSheet } from '../sheets'
import { readStorage } from '../storage'
import type { PeriodRange } from './times'

/** The device remembers that the word of warning isn't wanted any more. */
export const noRemindKey = 'replayChangePeriodNoRemind'
/** A word of warning, or the choice when the new period has no bars of the replay's present. */
export const HintKind = { warning: 1, outside: 2 } as const

export interface HintRange extends PeriodRange {
  readonly currentPeriod: string
}

/** Rejects when the period is to stay. */
export function showHint(kind: typeof HintKind.warning): Promise<void>
export function showHint(kind: typeof HintKind.outside, range: HintRange): Promise<void>
export async function showHint(_kind: number, range?: HintRange): Promise<void> {
  if (!range && readStorage(noRemindKey)) return
  await new Promise<void>((agree, refuse) => {
    openSheet(() => import('./changePeriodHint.vue'), { range, onAgree: agree, onRefuse: refuse })
  })
}
