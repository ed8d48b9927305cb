/**
 * Measures how long the future slots of the time axis take to compute. 5,000 slots must fit into one frame, or into
 * three if their time zone is used for the first time.
 */
import { afterEach, test } from 'vitest'
import { getLongXstandTradingTime4Future } from '../h5_chart/webchart/bars/futureSlots'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { addPanel, clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { computingWork, expectCost, measureCosts } from './measure'

/**
 * Computes 5,000 slots after a single bar for six periods, once with a time zone that is new to
 * the process and once with one used repeatedly. All periods draw on this one list, and each
 * preparation removes a zone from its end, so no zone is handed out as new twice.
 */
const unusedZones = Intl.supportedValuesOf('timeZone').filter((zone) => /^(America|Europe)/.test(zone))

afterEach(clearCharts)

test.each(['S1', 'M1', 'H1', 'D1', 'W1', 'MN1'])(
  '5,000 future slots of the period %s are computed within the time limit',
  async (period) => {
    const [bar] = makeBars(1)
    const tradingHours = [
      { open: 930, close: 1130 },
      { open: 1300, close: 1500 },
    ]
    const createChart = (timezone: string | undefined) => {
      clearCharts()
      const panel = addPanel('chart', [], { period })
      // The first and last of the seven days have no trading hours, so the slots must skip two
      // days a week as well as the break within each day.
      return Object.assign(panel, {
        trading_session: {
          ...panel.trading_session,
          timezone,
          ori_array: [[], tradingHours, tradingHours, tradingHours, tradingHours, tradingHours, []],
        },
      })
    }
    // The zone is requested in every preparation, not once per measurement. Otherwise only the
    // first call would meet a new zone.
    const measureSlotCost = async (nextTimezone: () => string | undefined) => {
      let panel: _PanelParam
      const [cost] = await measureCosts(computingWork, [() => getLongXstandTradingTime4Future(bar, panel, 5000)], {
        prepare: () => {
          panel = createChart(nextTimezone())
        },
      })
      return cost
    }
    const newZoneCost = await measureSlotCost(() => unusedZones.pop())
    const usedZoneCost = await measureSlotCost(() => 'Europe/London')
    expectCost(`5,000 future slots of ${period}`, usedZoneCost, computingWork, 2.6)
    expectCost(`5,000 future slots of ${period}, first use of the time zone`, newZoneCost, computingWork, 6)
  },
)
