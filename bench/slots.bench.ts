/** The future slots of the time axis: 5,000 of them fit into a frame; the first ones in a zone may take three. */
import { afterEach, test } from 'vitest'
import { getLongXstandTradingTime4Future } from '../h5_chart/webchart/bars/futureSlots'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { addPanel, clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { computing, costs, expectCost } from './measure'

const unseenZones = Intl.supportedValuesOf('timeZone').filter((zone) => /^(America|Europe)/.test(zone))

afterEach(clearCharts)

test.each(['S1', 'M1', 'H1', 'D1', 'W1', 'MN1'])('building the slots of %s', async (period) => {
  const [bar] = makeBars(1)
  const day = [
    { open: 930, close: 1130 },
    { open: 1300, close: 1500 },
  ]
  const chartIn = (timezone: string | undefined) => {
    clearCharts()
    const panel = addPanel('chart', [], { period })
    return Object.assign(panel, {
      trading_session: { ...panel.trading_session, timezone, ori_array: [[], day, day, day, day, day, []] },
    })
  }
  const build = async (zoneOf: () => string | undefined) => {
    let panel: _PanelParam
    const [cost] = await costs(computing, [() => getLongXstandTradingTime4Future(bar, panel, 5000)], {
      prepare: () => {
        panel = chartIn(zoneOf())
      },
    })
    return cost
  }
  const first = await build(() => unseenZones.pop())
  const later = await build(() => 'Europe/London')
  expectCost(`5,000 slots of ${period}`, later, computing, 2.6)
  expectCost(`5,000 slots of ${period}, the first in a zone`, first, computing, 6)
})
