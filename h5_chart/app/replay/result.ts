/** The question what a training came to. It ends the training for the review service: from its answer on the history has it. */

import type { ReplayFinishInfo } from '../replayRecords'
import { useReplayStore } from '../stores/replay'
import { ReplayMode } from '../tables/replay'
import { tell } from '../trading/review'

export function askResult({ endTime, closeEndTime, duration }: ReplayFinishInfo) {
  const { replayMode, replayUserSetting } = useReplayStore()
  const reviewEndTime = replayMode === ReplayMode.EXAM ? endTime : closeEndTime
  return tell('getReviewResult', { reviewEndTime, duration, reviewId: replayUserSetting.reviewId })
}
