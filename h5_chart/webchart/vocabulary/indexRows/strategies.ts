/**
 * Names of the strategies. The engine doesn't compute strategies, but must keep those in saved charts. `batch` marks
 * indicators that aren't available yet.
 */
import { webChart_ToolType as T } from '../toolTypes'
import type { IndexRows } from './shared'

export const strategies = (): IndexRows => ({
  [T.INDEX_STRATEGY_AISLE]: { key: 'aisleStrategy', name: 'Aisle', label: 'StrategyAisle', batch: 4 },
  [T.INDEX_STRATEGY_PIVOT]: { key: 'pivotStragegy', name: 'Pivot', label: 'StrategyPivot', batch: 4 },
  [T.INDEX_STRATEGY_MACD]: { key: 'macdStrategy', name: 'MACD Strategy', label: 'StrategyMacd', batch: 4 },
  [T.INDEX_STRATEGY_BOLLINGER]: {
    key: 'bolligerStrategy',
    name: 'Bolliger Strategy',
    label: 'StrategyBollinger',
    batch: 4,
  },
  [T.INDEX_STRATEGY_AVERAGE]: { key: 'averageStrategy', name: 'Average Strategy', label: 'StrategyAverage', batch: 4 },
  [T.INDEX_STRATEGY_RSI]: { key: 'rsiStrategy', name: 'RSI Strategy', label: 'StrategyRsi', batch: 4 },
  [T.INDEX_STRATEGY_STOCHASTIC]: {
    key: 'stochasticStrategy',
    name: 'Stochastic Strategy',
    label: 'StrategyStochastic',
    batch: 4,
  },
  [T.INDEX_STRATEGY_MOMENTUM]: {
    key: 'momentumStrategy',
    name: 'Momentum Strategy',
    label: 'StrategyMomentum',
    batch: 4,
  },
})
