/**
 * What the legend shows of the engine's records: the bar under the crosshair, and the indicators of each panel with their
 * values there. The engine asks for it through hooks of the page, at every move of the crosshair; what the legend holds are
 * copies, and each changes only when a text or a colour has.
 */
import { shallowReactive, shallowRef } from 'vue'
import {
  _drawObjArray,
  type _PanelParam,
  getFillColorByLineColor,
  indexDataMap,
  isIndexType,
  isKLineDrawObj,
  page,
  plotHeight,
  reset_draw_top_left_hocl_text,
  type SeriesValues,
  stackOf,
  type TopLeftTextItem,
  webChart_GetPanelParamByName,
  webChart_ToolType,
  webchartKLineDataMap,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { currentPanel, useChartStore } from '../stores/chart'

/** An indicator. */
export interface LegendRow {
  readonly name: string
  /** The panel in which it is painted. */
  readonly draw_where: string
  /** The title, then the values. */
  leftTopTextArr: readonly TopLeftTextItem[]
}

/** A panel; the chart's own comes first, the ones below it follow from top to bottom. */
interface LegendSection {
  readonly name: string
  /** Its top in the chart, and how high its plot is; a finger on its border changes them. */
  y: number
  height: number
  readonly indicatorsList: readonly LegendRow[]
}

const layoutDelay = 150
/** Between the legend and the edges of the plot. */
const margin = 12

const textsOf = (name: string): readonly TopLeftTextItem[] =>
  (indexDataMap[name]?._top_left_TextArr ?? []).map((item) => ({ ...item }))

const hasSameTexts = (texts: readonly TopLeftTextItem[], others: readonly TopLeftTextItem[]): boolean =>
  texts.length === others.length &&
  texts.every(({ text, color }, i) => text === others[i].text && color === others[i].color)

const shownOfBar = ['o', 'h', 'l', 'c', 'v', 'sell', 'buy'] as const

/** The indicators in a panel. The volume at the foot of the chart belongs to the bars. */
const rowsOf = ({ name }: _PanelParam): LegendRow[] =>
  _drawObjArray
    .filter((obj) => isIndexType(obj) && obj.draw_where === name)
    .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM)
    .map((obj) => shallowReactive({ name: obj.name, draw_where: name, leftTopTextArr: textsOf(obj.name) }))

const placeOf = (panel: _PanelParam) => ({ y: panel.y, height: plotHeight(panel) })

const setVariable = (name: string, value = '') => document.documentElement.style.setProperty(`--${name}`, value)

export function useLegend() {
  const chart = useChartStore()
  const sections = shallowRef<LegendSection[]>([])
  const bar = shallowRef<SeriesValues>()

  function refresh(): void {
    const series = _drawObjArray.find((obj) => isKLineDrawObj(obj) && obj.belong === chart.panelName)
    if (!series) return
    const values = webchartKLineDataMap[series.name]?.current_holcData
    if (values && shownOfBar.some((field) => values[field] !== bar.value?.[field])) bar.value = { ...values }
    for (const row of sections.value.flatMap(({ indicatorsList }) => indicatorsList)) {
      const texts = indexDataMap[row.name]?._top_left_TextArr ?? []
      if (!hasSameTexts(texts, row.leftTopTextArr)) row.leftTopTextArr = textsOf(row.name)
    }
  }

  function layOut(): void {
    const panel = currentPanel()
    if (!panel) {
      sections.value = []
      return
    }
    setVariable('chart-content-width', `${panel.width - panel.y_axis.width - margin}px`)
    sections.value = stackOf(panel).map((each) =>
      shallowReactive({ name: each.name, ...placeOf(each), indicatorsList: rowsOf(each) }),
    )
    reset_draw_top_left_hocl_text()
  }

  /** A border has moved: the rows beside it go with it. */
  function followPanels(): void {
    for (const section of sections.value) {
      const panel = webChart_GetPanelParamByName(section.name)
      if (panel) Object.assign(section, placeOf(panel))
    }
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  /** Now, when a panel is named; else once the caller and others have done all their changes. */
  function layOutSoon(panel?: unknown): void {
    clearTimeout(timer)
    if (panel) layOut()
    else timer = setTimeout(layOut, layoutDelay)
  }

  function recolour(): void {
    const theme = currentPanel()?._themeOption
    if (!theme) return
    setVariable('chart-bg-color', getFillColorByLineColor(theme.backgroundColor, 15))
    setVariable('chart-fore-color', theme.foregroundColor)
    setVariable('ind-fore-color', getFillColorByLineColor(theme.foregroundColor, 70))
    setVariable('chart-line-color', theme.axisColor)
  }

  Object.assign(page, {
    webchart_setTopLeftTextColor: recolour,
    webchart_update_topLeftData: refresh,
    webChart_create_boundaryLine: layOutSoon,
    webchart_resize_setPannelListLine: layOutSoon,
  })
  recolour()
  layOut()
  eventBus.on('clearIndexData', () => {
    sections.value = []
  })
  return { sections, bar, followPanels }
}
