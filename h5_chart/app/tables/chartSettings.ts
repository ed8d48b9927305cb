/** The choices behind the chart's settings and controls. Several share their numbers with the engine. Labels are text keys. */

/** Whether a bar is labelled by its start or its end. */
export const KLineTimeMode = { START: 1, END: 2 } as const

/** Where the view goes after a change of period: the newest bar, the last bar seen, the bar at the left edge. */
export const PeriodChangeMode = { NEW_KLINE: 1, LAST_KLINE: 2, LEFT_KLINE: 3 } as const

export const OhlcDisplay = { SINGLE: 1, MULTIPLE: 2, FLOAT: 3 } as const
export const IndDataDisplay = { NEED: 1, ALWAYS: 2 } as const
export const FullType = { NONE: 0, VERTICAL: 1, HORIZONTAL: 2 } as const
export type FullType = (typeof FullType)[keyof typeof FullType]
/** A host may name one that we don't have: it counts as none. */
export const fullTypeOf = (value: unknown): FullType =>
  Object.values(FullType).find((type) => type === Number(value)) ?? FullType.NONE
export const Adjustment = { NONE: 0, FORWARD: 1 } as const
export const DeleteKind = { DRAW: 1, INDEX: 2, ALL: 3 } as const
/** `ALL` is 4 here, not 3. */
export const HideKind = { NONE: 0, DRAW: 1, INDEX: 2, ALL: 4 } as const
export type HideKind = (typeof HideKind)[keyof typeof HideKind]
export const MagnetMode = { NONE: 0, WEAK: 1, STRONG: 2 } as const
export const LineStyleCode = { SOLID: 1, DASHED: 2, DOTTED: 3, DASHED_DOT: 4, DASHED_DOT_DOT: 5 } as const

export const QuickTradePos = { HIDDEN: 0, TOP: 1, BOTTOM: 2 } as const
export const quickTradePosMenu = [
  { label: 'chart.close', value: QuickTradePos.HIDDEN },
  { label: 'chart.topDisplay', value: QuickTradePos.TOP },
  { label: 'chart.bottomDisplay', value: QuickTradePos.BOTTOM },
] as const

export const KLineStyle = { BARCHART: 1, CANDLESTICKS: 2, LINECHART: 3, AREACHART: 4, VOLUMEFOOT: 5 } as const
export const kLineStyleMenu = [
  { label: 'chart.chart_candlesticks', icon: 'line-style-candle', value: KLineStyle.CANDLESTICKS },
  { label: 'chart.chart_bar', icon: 'line-style-columnar', value: KLineStyle.BARCHART },
  { label: 'chart.chart_line', icon: 'line-style-broken', value: KLineStyle.LINECHART },
  { label: 'chart.chart_area', icon: 'line-style-chevron', value: KLineStyle.AREACHART },
  { label: 'chart.volumeFooter', icon: 'line-style-volumnFoot', value: KLineStyle.VOLUMEFOOT },
] as const

/** Height of the main panel in px for the setting `chartHeightLevel` 1 to 6. */
export const mainPanelHeights = [120, 144, 180, 216, 240, 279] as const

export const fontSizeOptions = [10, 11, 12, 14, 16, 20, 24, 28].map((size) => ({ label: size, value: size }))
