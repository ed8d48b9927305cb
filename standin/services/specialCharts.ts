/**
 * Charts and templates with what the page shows, but has in no menu: patterns, and the volume profiles of sessions and of the
 * visible range.
 */
import type { Clock } from '../clock'
import { symbolById } from '../market/symbols'
import type { UserData } from '../records'
import { stockOf } from './quotes'

/** Chart patterns are rare and long: their template shows many bars, and takes small and vague patterns, too. */
const kinds = [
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

export function specialCharts(nextId: () => number, clock: Clock): Pick<UserData, 'charts' | 'chartTemplates'> {
  const now = clock.now()
  return {
    charts: kinds.map(({ type, symbolId, period }, i) => ({
      name: `special_${type}`,
      panelInfo: { period, stock: stockOf(symbolById(symbolId)!, now) },
      drawList: [{ type }],
      sync: true,
      share: false,
      updateTime: now - i * 60_000,
      source: 'APP',
    })),
    chartTemplates: kinds.map(({ name, type, options, rateLevel }) => ({
      id: nextId(),
      name,
      // So an indicator may go by its code and the options that differ from its usual ones.
      isDefault: true,
      indexList: [{ type, ...options }],
      panelInfo: { rateLevel },
    })),
  }
}
