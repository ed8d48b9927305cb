/** Money Flow Index: how much of the turnover came with rising prices, from 0 to 100. */
import { getValueByType } from '../objects/indicatorOptions'
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { applyToEnum } from '../vocabulary/priceSource'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { windowSeries } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

export function calcMFI(bars: readonly KLinePoint[], period: number): number[] {
  const prices = bars.map((bar) => getValueByType(bar, applyToEnum.hlc) ?? 0)
  // Each value needs one more bar, with which its oldest price is compared.
  return windowSeries(bars.length, period + 1, (from) => {
    let risingTurnover = 0
    let fallingTurnover = 0
    // `k + 1` is the older bar. The last step reads `prices[from + period]`: with a period of 14,
    // the 14 comparisons need 15 prices.
    for (let k = from; k < from + period; k++) {
      const turnover = prices[k] * bars[k].v
      // Equal prices add to neither sum.
      if (prices[k] > prices[k + 1]) risingTurnover += turnover
      else if (prices[k] < prices[k + 1]) fallingTurnover += turnover
    }
    // Avoids a division by zero. The result is 100 even if no price in the window changed.
    if (fallingTurnover === 0) return 100
    // A rising turnover of 300 and a falling one of 100 give 100 - 100 / (1 + 3) = 75.
    return 100 - 100 / (1 + risingTurnover / fallingTurnover)
  })
}

export const index_turnover_mfi = indicator({
  compute: (bars, { period }: { period: number }) => ({ array: calcMFI(bars, period) }),
  // Just enough bars for one window, that of the newest bar.
  barsPerUpdate: ({ period }) => period + 1,
  title: ({ period }) => `MFI(${period})`,
  plots: [line('array', 'line', { missingIf: isZero })],
})

indexModules.register([T.INDEX_TURNOVER_MFI], index_turnover_mfi)
