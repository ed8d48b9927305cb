/** The future slots of the time axis: 5,000 of them fit into a frame; the first ones in a zone may take three. */
import { afterEach, expect, test } from 'vitest'
import { getLongXstandTradingTime4Future } from '../h5_chart/webchart/bars/futureSlots'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { addPanel, clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { fastestTime } from './measure'

const frame = 16
const firstInZone = 50
const unseenZones = Intl.supportedValuesOf('timeZone').filter((zone) => /^(America|Europe)/.test(zone))

afterEach(clearCharts)

test.each(['S1', 'M1', 'H1', 'D1', 'W1', 'MN1'])('building the slots of %s', (period) => {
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
  const build = (panel: _PanelParam) => getLongXstandTradingTime4Future(bar, panel, 5000)
  const first = fastestTime(() => chartIn(unseenZones.pop()), build)
  const later = fastestTime(() => chartIn('Europe/London'), build)
  console.info(
    `5,000 slots of ${period}: ${later.toFixed(1)} ms (at most ${frame}), first in a zone ${first.toFixed(1)} ms (at most ${firstInZone})`,
  )
  expect(later).toBeLessThanOrEqual(frame)
  expect(first).toBeLessThanOrEqual(firstInZone)
})
