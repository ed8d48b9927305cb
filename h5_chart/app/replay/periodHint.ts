/** Asks the trader before a replay goes on in another period. */
import { openSheet } from '../sheets'
import { readStorage, writeStorage } from '../storage'
import type { HintRange } from './times'

/** A word of warning, or the choice when the new period has no bars of the replay's present. */
export const HintKind = { warning: 1, outside: 2 } as const

const noRemindKey = 'replayChangePeriodNoRemind'

/** Rejects when the period is to stay. A warning that isn't wanted any more agrees at once. */
export function showHint(kind: typeof HintKind.warning): Promise<void>
export function showHint(kind: typeof HintKind.outside, range: HintRange): Promise<void>
export async function showHint(kind: number, range?: HintRange): Promise<void> {
  if (kind === HintKind.warning && readStorage(noRemindKey)) return
  const isEnough = await new Promise<boolean>((agree, refuse) => {
    openSheet(() => import('./changePeriodHint.vue'), { range, onAgree: agree, onRefuse: refuse })
  })
  if (isEnough) writeStorage(noRemindKey, true)
}
