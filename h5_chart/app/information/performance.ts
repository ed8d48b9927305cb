/** How a symbol moved over fixed periods, as labelled cells. */
import { formatFixed } from '../format/numbers'
import { t } from '../locales/translator'
import type { Stock } from '../records'

export type ChangeStats = Readonly<Partial<Record<string, number>>>

interface Cell {
  readonly label: string
  readonly value: string
  readonly colour?: 'rise-color' | 'fall-color'
}

const numberOf = (value: unknown) => {
  const number = value === undefined || value === null || value === '' ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : undefined
}
const percent = (value: number) => `${formatFixed(value * 100, 2)}%`

function change(label: string, field: string, stats: ChangeStats): Cell {
  const value = numberOf(stats[field])
  if (value === undefined) return { label, value: '--' }
  const colour = value > 0 ? 'rise-color' : value < 0 ? 'fall-color' : undefined
  return { label, value: `${value >= 0 ? '+' : ''}${percent(value)}`, colour }
}

/** A day of new records isn't in the year's figures yet. */
function yearly(
  label: string,
  stock: Stock,
  figure: Stock['price52WeekHigh'],
  furthest: (a: number, b: number) => number,
): Cell {
  const value = numberOf(figure)
  if (value === undefined) return { label, value: '--' }
  return { label, value: formatFixed(furthest(value, Number(stock.close) || value), stock.digits) ?? '--' }
}

export function performanceCells(stats: ChangeStats, stock: Stock): Cell[] {
  const decline = numberOf(stats.maxDrawDown)
  return [
    change(t('chart.nearday', { x: 5 }, 5), 'day5', stats),
    change(t('chart.nearmonth', { x: 1 }, 1), 'mon1', stats),
    change(t('chart.nearmonth', { x: 6 }, 6), 'mon6', stats),
    change(t('chart.nearyear', { x: 1 }, 1), 'year1', stats),
    change(t('chart.nearyear', { x: 5 }, 5), 'year5', stats),
    change(t('chart.markettoNow'), 'all', stats),
    yearly(t('vn.market_week52_high'), stock, stock.price52WeekHigh, Math.max),
    yearly(t('vn.market_week52_low'), stock, stock.price52WeekLow, Math.min),
    {
      label: t('chart.lagestFallChar'),
      value: decline === undefined ? '--' : percent(decline),
      colour: decline ? 'fall-color' : undefined,
    },
  ]
}
