/** Settings of the footprint display, in which each bar shows the bought and sold volume at each price. */

export const footprintLayout = { SELL_AND_BUY: 1, DELTA: 2, TOTAL: 3 } as const

export interface FootprintOptions {
  /** Row height. "Auto" follows the average true range of `ATRLength` bars, "Manual" is `tick` points. */
  lineType: 'Auto' | 'Manual'
  ATRLength: number
  tick: number
  /** A code of `footprintLayout`. */
  type: number
  /** Whether the background of a cell depends on its volume. There are four shades. */
  isGradient: boolean
  /** From light to dark. */
  sellBgs: string[]
  buyBgs: string[]
  sumBgs: string[]
  sellBg: string
  buyBg: string
  sumBg: string
  /** Colour of the marks of the value area. */
  pointColor: string
  /** Percentage of the volume that the value area contains. */
  volumnPoint: number
  isVolumnPoint: boolean
  showPOC: boolean
  pocColor: string
  showBoard: boolean
  /** Minimum ratio between both sides of an imbalance, in percent. 300 means three times as much. */
  imbalanceMultiple: number
  imbalanceHighLight: boolean
  showImbalance: boolean
  /** Minimum number of adjacent imbalanced rows whose area is extended to the right. */
  imbalanceSize: number
  sellImbalanceColor: string
  buyImbalanceColor: string
  boardColor: string
  boardBg: string
}

export const defaultFootprint = (): FootprintOptions => ({
  lineType: 'Auto',
  ATRLength: 14,
  tick: 100,
  type: footprintLayout.SELL_AND_BUY,
  isGradient: true,
  sellBgs: ['#FAA1A4', '#F7525F', '#cc2f3c', '#802028'],
  buyBgs: ['#70ccbd', '#22ab94', '#06806b', '#004d40'],
  sumBgs: ['#90bff9', '#3179f5', '#1e53e5', '#143eb2'],
  sellBg: '#802028',
  buyBg: '#004d40',
  sumBg: '#143eb2',
  pointColor: '#000000',
  volumnPoint: 70,
  isVolumnPoint: true,
  showPOC: true,
  pocColor: '#4600B5FF',
  showBoard: true,
  imbalanceMultiple: 300,
  imbalanceHighLight: true,
  showImbalance: true,
  imbalanceSize: 3,
  sellImbalanceColor: '#f23645',
  buyImbalanceColor: '#089981',
  boardColor: '#000',
  boardBg: '#fff',
})
