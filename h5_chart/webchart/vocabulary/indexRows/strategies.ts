/**
 * Names of the strategies. The engine doesn't compute strategies, but must keep those in saved charts. `batch` marks
 * indicators that aren't available yet.
 */
import { webChart_ToolType as T } from '../toolTypes'
import type { IndexRows } from './shared'

const strategy = (key: string, name: string, label: string) => ({ key, name, label, batch: 4 })

export const strategies = (): IndexRows => ({
  [T.INDEX_STRATEGY_AISLE]: strategy('aisleStrategy', 'Aisle', 'StrategyAisle'),
  [T.INDEX_STRATEGY_PIVOT]: strategy('pivotStragegy', 'Pivot', 'StrategyPivot'),
  [T.INDEX_STRATEGY_MACD]: strategy('macdStrategy', 'MACD Strategy', 'StrategyMacd'),
  [T.INDEX_STRATEGY_BOLLINGER]: strategy('bolligerStrategy', 'Bolliger Strategy', 'StrategyBollinger'),
  [T.INDEX_STRATEGY_AVERAGE]: strategy('averageStrategy', 'Average Strategy', 'StrategyAverage'),
  [T.INDEX_STRATEGY_RSI]: strategy('rsiStrategy', 'RSI Strategy', 'StrategyRsi'),
  [T.INDEX_STRATEGY_STOCHASTIC]: strategy('stochasticStrategy', 'Stochastic Strategy', 'StrategyStochastic'),
  [T.INDEX_STRATEGY_MOMENTUM]: strategy('momentumStrategy', 'Momentum Strategy', 'StrategyMomentum'),
})
