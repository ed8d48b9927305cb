/** What a trader types into a planned position: entry, target and stop keep to their sides, and the drawing's points follow. */
import type { DrawObj } from '../../webchart/engine'
import { formatFixed } from '../format/numbers'
import { nearerFigure } from '../format/parseNumberInput'
import { DrawToolType as D } from '../tables/drawTools'

export type PlanField = 'acountSize' | 'risk' | 'entryPrice' | 'profitTicks' | 'profitPrice' | 'stopTicks' | 'stopPrice'

/** Digits and points are left of what was typed. */
export const cleanAmount = (text: string): string => text.replace(/[^\d.]/g, '')

const percentMode = 1
/** The same risk as a share of the account, or as an amount. */
export function switchRisk(plan: DrawObj, mode: number, decimals: number): void {
  if (mode === plan.riskMode) return
  const account = Number(plan.acountSize)
  const risk = mode === percentMode ? (Number(plan.risk) * 100) / account : (Number(plan.risk) / 100) * account
  Object.assign(plan, { riskMode: mode, risk: Number.isInteger(risk) ? risk : formatFixed(risk, decimals) })
}

/**
 * A price lies near the one before. Money and points have no three decimals, but a percentage may have them, and so has an amount
 * at risk that `switchRisk` wrote beside such prices.
 */
function figureBefore(plan: DrawObj, field: PlanField, decimals: number): number {
  if (field.endsWith('Price')) return Number(plan[field])
  const mayHaveThree = field === 'risk' && (plan.riskMode === percentMode || decimals === 3)
  return mayHaveThree ? 0 : Number.POSITIVE_INFINITY
}

/** Takes a typed value over; a field that holds no number takes its old value back. */
export function takePlanned(plan: DrawObj, field: PlanField, typed: string, decimals: number): void {
  if (typed === '' || Number.isNaN(Number(typed))) return
  const value = Number(nearerFigure(typed, figureBefore(plan, field, decimals)))
  const tick = 10 ** -decimals
  // Above the entry lies the target of a long position, and the stop of a short one.
  const up = plan.type === D.LONG_POSITION ? 1 : -1
  const [profitPoint, stopPoint] = up > 0 ? [2, 3] : [3, 2]
  const entry = Number(plan.entryPrice)
  const price = (amount: number) => formatFixed(amount, decimals) ?? ''
  const ticksBetween = (a: number, b: number) => Math.round(Math.abs(a - b) / tick)
  const move = (level: string, ...points: number[]) => {
    for (const i of points) if (plan.points[i]) plan.points[i].yPrice = Number(level)
  }

  if (field === 'risk') plan.risk = formatFixed(Math.max(value, 0), 2)
  else if (field === 'acountSize') plan.acountSize = Math.max(value, 1)
  else if (field === 'profitTicks' || field === 'stopTicks') {
    const ticks = Math.max(value, 0)
    const isProfit = field === 'profitTicks'
    const level = price(entry + (isProfit ? up : -up) * ticks * tick)
    Object.assign(plan, { [field]: ticks, [isProfit ? 'profitPrice' : 'stopPrice']: level })
    move(level, isProfit ? profitPoint : stopPoint)
  } else if (field === 'profitPrice') {
    const level = price((value - entry) * up > 0 ? value : entry + up * tick)
    Object.assign(plan, { profitPrice: level, profitTicks: ticksBetween(Number(level), entry) })
    move(level, profitPoint)
  } else if (field === 'stopPrice') {
    const level = price((entry - value) * up > 0 ? value : entry - up * tick)
    Object.assign(plan, { stopPrice: level, stopTicks: ticksBetween(Number(level), entry) })
    move(level, stopPoint)
  } else {
    const [target, stop] = [Number(plan.profitPrice), Number(plan.stopPrice)]
    const isBetween = (target - value) * up > 0 && (value - stop) * up > 0
    const level = price(isBetween ? value : stop + up * tick)
    const ticks = { profitTicks: ticksBetween(target, Number(level)), stopTicks: ticksBetween(stop, Number(level)) }
    Object.assign(plan, { entryPrice: level, ...ticks })
    move(level, 0, 1)
  }
}
