/** How a footprint looks and how high its rows are: the settings of a chart whose bars show who bought and sold at each price. */

export const footprintLayout = { SELL_AND_BUY: 1, DELTA: 2, TOTAL: 3 } as const

export interface FootprintOptions {
  /** "Auto" rows follow the average true range of `ATRLength` bars, "Manual" ones are `tick` points high. */
  lineType: 'Auto' | 'Manual'
  ATRLength: number
  tick: number
  /** `footprintLayout` */
  type: number
  /** Cells take one of four shades by their volume. */
  isGradient: boolean
  /** Lightest first. */
  sellBgs: string[]
  buyBgs: string[]
  sumBgs: string[]
  sellBg: string
  buyBg: string
  sumBg: string
  /** The marks of the value area. */
  pointColor: string
  /** Share of the volume in the value area, in percent. */
  volumnPoint: number
  isVolumnPoint: boolean
  showPOC: boolean
  pocColor: string
  showBoard: boolean
  /** How much larger one side is than the other in an imbalance, in percent: 300 is three times as large. */
  imbalanceMultiple: number
  imbalanceHighLight: boolean
  showImbalance: boolean
  /** So many imbalanced rows over each other are drawn on to the right. */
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
