/** Computes how the price of a symbol has changed over several periods, as labelled cells. */
import { formatFixed } from '../format/numbers'
import { t } from '../locales/translator'
import type { ChangeStats, Stock } from '../records'

interface Cell {
  readonly label: string
  readonly value: string
  readonly colour?: 'rise-color' | 'fall-color'
}

function toFiniteNumber(value: unknown): number | undefined {
  if (value === undefined || value === null || value === '') return undefined
  const number = Number(value)
  return Number.isFinite(number) ? number : undefined
}

const formatPercent = (value: number) => `${formatFixed(value * 100, 2)}%`

function priceChangeCell(label: string, field: keyof ChangeStats, stats: ChangeStats): Cell {
  const value = toFiniteNumber(stats[field])
  if (value === undefined) return { label, value: '--' }
  if (value < 0) return { label, value: formatPercent(value), colour: 'fall-color' }
  return { label, value: `+${formatPercent(value)}`, colour: value > 0 ? 'rise-color' : undefined }
}

/**
 * Returns a cell with the highest or lowest price of a year. The service's value doesn't include the current day yet,
 * so the latest price and the high or low of the day are compared with it.
 */
function yearExtremeCell(
  label: string,
  { close, digits }: Stock,
  pastExtreme: Stock['price52WeekHigh'],
  dayExtreme: Stock['high'],
  pickExtreme: (...prices: number[]) => number,
): Cell {
  const value = toFiniteNumber(pastExtreme)
  if (value === undefined) return { label, value: '--' }
  const extreme = pickExtreme(value, Number(close) || value, Number(dayExtreme) || value)
  return { label, value: formatFixed(extreme, digits) ?? '--' }
}

export function performanceCells(stats: ChangeStats, stock: Stock): Cell[] {
  const largestDecline = toFiniteNumber(stats.maxDrawDown)
  return [
    priceChangeCell(t('chart.nearday', { x: 5 }, 5), 'day5', stats),
    priceChangeCell(t('chart.nearmonth', { x: 1 }, 1), 'mon1', stats),
    priceChangeCell(t('chart.nearmonth', { x: 6 }, 6), 'mon6', stats),
    priceChangeCell(t('chart.nearyear', { x: 1 }, 1), 'year1', stats),
    priceChangeCell(t('chart.nearyear', { x: 5 }, 5), 'year5', stats),
    priceChangeCell(t('chart.markettoNow'), 'all', stats),
    yearExtremeCell(t('vn.market_week52_high'), stock, stock.price52WeekHigh, stock.high, Math.max),
    yearExtremeCell(t('vn.market_week52_low'), stock, stock.price52WeekLow, stock.low, Math.min),
    {
      label: t('chart.lagestFallChar'),
      value: largestDecline === undefined ? '--' : formatPercent(largestDecline),
      colour: largestDecline ? 'fall-color' : undefined,
    },
  ]
}
