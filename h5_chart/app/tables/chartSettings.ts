/**
 * The possible values of chart settings, and the menus for them. The engine uses several of these codes, too. Labels
 * are text keys, except those of the font sizes.
 */

/** Whether the start or the end of a bar is shown as its time. */
export const KLineTimeMode = { START: 1, END: 2 } as const

/**
 * What the chart shows after a change of period: the newest bars, the bars that were visible when the user last used
 * that period, or the same time as before the change.
 */
export const PeriodChangeMode = { NEW_KLINE: 1, LAST_KLINE: 2, LEFT_KLINE: 3 } as const

/** How the prices of a bar are laid out: in one line, in several lines, or in a floating box. */
export const OhlcDisplay = { SINGLE: 1, MULTIPLE: 2, FLOAT: 3 } as const
/** When the legend shows the values of indicators: only while the crosshair is visible, or always. */
export const IndDataDisplay = { NEED: 1, ALWAYS: 2 } as const
/** The full-screen modes: off, upright, or turned to landscape. */
export const FullType = { NONE: 0, VERTICAL: 1, HORIZONTAL: 2 } as const
export type FullType = (typeof FullType)[keyof typeof FullType]
/** Converts a value from the host. Unknown values become `NONE`. */
export const fullScreenTypeOf = (value: unknown): FullType =>
  Object.values(FullType).find((type) => type === Number(value)) ?? FullType.NONE
export const Adjustment = { NONE: 0, FORWARD: 1 } as const
export const DeleteKind = { DRAW: 1, INDEX: 2, ALL: 3 } as const
/** Which chart objects are hidden. `ALL` is 4 here, but 3 in `DeleteKind`. */
export const HideKind = { NONE: 0, DRAW: 1, INDEX: 2, ALL: 4 } as const
export type HideKind = (typeof HideKind)[keyof typeof HideKind]
/** Converts a value from the engine. Its value for hidden orders, which the page doesn't use, becomes `NONE`. */
export const hideKindOf = (hideType: number | undefined): HideKind =>
  Object.values(HideKind).find((kind) => kind === hideType) ?? HideKind.NONE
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

/** The height of the main panel in px, for the values 1 to 6 of the setting `chartHeightLevel`. */
export const mainPanelHeights = [120, 144, 180, 216, 240, 279] as const

export const fontSizeOptions = [10, 11, 12, 14, 16, 20, 24, 28].map((size) => ({ label: size, value: size }))
