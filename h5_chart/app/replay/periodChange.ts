/** Changes the period of a replay after the user has agreed, and reloads its bars. */

import type { PeriodRange } from '../replayRecords'
import { openSheet } from '../sheets'
import { readStorage, writeStorage } from '../storage'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { comparePeriodNames, type Period } from '../tables/periods'
import { ReplayState } from '../tables/replay'
import type { Player } from './player'
import { justAfter } from './replayBars'
import { loadContractTerms } from './replaySymbol'
import { type HintRange, hasNoBarAt, rangeOfPeriod } from './times'

const noRemindKey = 'replayChangePeriodNoRemind'

/**
 * Asks the user whether to change the period of a replay. Returns true if the user agrees. `availableRange` is the time
 * range for which the new period has bars. It is only set if the replay time is outside this range. Otherwise, the
 * question is a general warning, which isn't shown if the user has turned it off.
 */
async function confirmPeriodChange(availableRange?: HintRange): Promise<boolean> {
  if (!availableRange && readStorage(noRemindKey)) return true
  return new Promise((resolve) => {
    const onAgree = (hidesWarning: boolean) => {
      if (hidesWarning) writeStorage(noRemindKey, true)
      resolve(true)
    }
    const onRefuse = () => resolve(false)
    const sheetOpening = openSheet(() => import('./changePeriodHint.vue'), { range: availableRange, onAgree, onRefuse })
    sheetOpening.then((isOpen) => {
      if (!isOpen) onRefuse()
    })
  })
}

/** Whether the replay time is outside the time range in which a period has bars. */
function isReplayTimeOutside(range: PeriodRange, period: Period): boolean {
  const { replayTime, endTime } = useReplayStore()
  if (replayTime === '') return false
  // Limits the time to the end of the replay. The newest bar may end in the future, for which no period has bars.
  const time = Math.min(replayTime, Number(endTime))
  return hasNoBarAt(range, period, time)
}

/** Changes the period, and loads its bars. Returns false if the period stays the same. */
export async function changePeriod(player: Player, periodName: string): Promise<boolean> {
  const chart = useChartStore()
  const replay = useReplayStore()
  const training = player.training
  const currentPeriod = chart.currentPeriod.name
  const period = chart.getPeriodByName(periodName)
  if (comparePeriodNames(period.name, currentPeriod) === 0) return false

  const range = rangeOfPeriod(replay.kLineTimeRange, period.name)
  const mustMoveReplay = range && isReplayTimeOutside(range, period)
  // A finished replay has no replay time, and changes its period without a question.
  if (replay.replayTime !== '') {
    const hintRange = mustMoveReplay ? { ...range, period: period.name, currentPeriod } : undefined
    if (!(await confirmPeriodChange(hintRange))) return false
    if (training !== player.training) return false
  }

  if (mustMoveReplay) {
    // `reload` loads the bars up to just before the replay time, so the chart begins with the period's first bar.
    replay.replayTime = justAfter(range.firstTime)
    player.partialBar.endPeriodSwitch()
  } else {
    player.partialBar.preparePeriodSwitch(period.name)
  }
  chart.setPeriod(period.name)
  await reloadReplay(player)
  return true
}

/**
 * Loads the bars again. Also loads the contract terms if they are missing, because a replay can't start without them.
 */
export async function reloadReplay(player: Player): Promise<void> {
  const replay = useReplayStore()
  const training = player.training
  const isBeforeStart = replay.replayState === ReplayState.NOT_START && replay.replayTime !== ''
  if (isBeforeStart && !training.hasContractTerms) await loadContractTerms(player)
  if (training === player.training) await player.reload()
}
