/**
 * Creates saved charts and templates with indicators that the page can show, but offers in no menu: patterns, and the
 * volume profiles of sessions and of the visible range.
 */
import type { Clock } from '../clock'
import { symbolById } from '../market/symbols'
import type { UserData } from '../records'
import { stockOf } from './quotes'

/**
 * The indicators, each with its sample chart. The template for chart patterns shows many bars, and also finds small and
 * unclear patterns, because chart patterns are rare and long.
 */
const samples = [
  {
    name: 'Chart patterns',
    type: 920,
    symbolId: '5625',
    period: 'H1',
    options: { quality: 0, depth: 5 },
    rateLevel: 8,
  },
  { name: 'Candlestick patterns', type: 1000, symbolId: '5702', period: 'H1' },
  { name: 'Session profiles', type: 1205, symbolId: '5601', period: 'M30' },
  { name: 'Visible range profile', type: 1207, symbolId: '5701', period: 'H1' },
]

export function createSpecialCharts(nextId: () => number, clock: Clock): Pick<UserData, 'charts' | 'chartTemplates'> {
  const now = clock.now()
  return {
    charts: samples.map(({ type, symbolId, period }, i) => ({
      name: `special_${type}`,
      panelInfo: { period, stock: stockOf(symbolById(symbolId)!, now) },
      drawList: [{ type }],
      sync: true,
      share: false,
      updateTime: now - i * 60_000,
      source: 'APP',
    })),
    chartTemplates: samples.map(({ name, type, options, rateLevel }) => ({
      id: nextId(),
      name,
      // In a default template, an indicator needs only its type code, and the options that differ from the defaults.
      isDefault: true,
      indexList: [{ type, ...options }],
      panelInfo: { rateLevel },
    })),
  }
}
