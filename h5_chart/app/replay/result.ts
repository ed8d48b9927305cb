/**
 * Requests the result of a finished training from the review service. The service then adds the
 * training to the user's history.
 */

import type { ReplayFinishInfo } from '../replayRecords'
import { useReplayStore } from '../stores/replay'
import { ReplayMode } from '../tables/replay'
import { sendToReviewService } from '../trading/review'

export function requestResult({ endTime, closeEndTime, duration }: ReplayFinishInfo) {
  const { replayMode, replayUserSetting } = useReplayStore()
  const reviewEndTime = replayMode === ReplayMode.EXAM ? endTime : closeEndTime
  return sendToReviewService('getReviewResult', { reviewEndTime, duration, reviewId: replayUserSetting.reviewId })
}
