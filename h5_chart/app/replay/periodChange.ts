/** A replay goes on in another period, after a question. */

import { openSheet } from '../sheets'
import { readStorage, writeStorage } from '../storage'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { comparePeriodNames } from '../tables/periods'
import { ReplayState } from '../tables/replay'
import type { Player } from './player'
import { loadTerms } from './replaySymbol'
import { type HintRange, isOutside, rangeOfPeriod } from './times'

const noRemindKey = 'replayChangePeriodNoRemind'

/**
 * With a range the new period has no bars of the replay's present; without, it is a word of warning, and one that isn't wanted
 * any more agrees at once. Tells whether the period is to change.
 */
async function ask(range?: HintRange): Promise<boolean> {
  if (!range && readStorage(noRemindKey)) return true
  return new Promise((answer) => {
    const onRefuse = () => answer(false)
    const onAgree = (isEnough: boolean) => {
      if (isEnough) writeStorage(noRemindKey, true)
      answer(true)
    }
    const opening = openSheet(() => import('./changePeriodHint.vue'), { range, onAgree, onRefuse })
    opening.then((isOpen) => isOpen || onRefuse())
  })
}

/** False when the period stays. */
export async function changePeriod(player: Player, name: string): Promise<boolean> {
  const chart = useChartStore()
  const replay = useReplayStore()
  const own = player.training
  const from = chart.currentPeriod.name
  const period = chart.getPeriodByName(name)
  if (comparePeriodNames(period.name, from) === 0) return false
  const range = rangeOfPeriod(replay.kLineTimeRange, period.name)
  const time = replay.replayTime
  // The newest bar may end later than the replay, where no period has any.
  const hasNoBars = range && time !== '' && isOutside(range, period, Math.min(time, Number(replay.endTime)))
  const question = hasNoBars ? { ...range, period: period.name, currentPeriod: from } : undefined
  if (time !== '' && !(await ask(question))) return false
  if (own !== player.training) return false
  if (hasNoBars) {
    replay.replayTime = range.firstTime + 100
    player.heldBar.release()
  } else {
    player.heldBar.prepare(period.name)
  }
  chart.setPeriod(period.name)
  await reload(player)
  return true
}

/** Shows the bars anew. A replay can't begin without its terms: where they are missing, they are asked for again. */
export async function reload(player: Player): Promise<void> {
  const replay = useReplayStore()
  const own = player.training
  const isBeginning = replay.replayState === ReplayState.NOT_START && replay.replayTime !== ''
  if (isBeginning && !own.hasTerms) await loadTerms(player)
  if (own === player.training) await player.reload(!isBeginning || own.hasTerms === true)
}
