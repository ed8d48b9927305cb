/**
 * The data of the legend: the prices of the bar under the crosshair, or else of the newest visible bar, and the
 * indicators of each panel with their values for this bar. The engine calls the hooks of this module, for
 * example whenever the crosshair moves. The legend copies the engine's records, and updates a copy only if a
 * text or a colour has changed.
 */
import { shallowReactive, shallowRef } from 'vue'
import {
  _drawObjArray,
  type _PanelParam,
  type DrawObj,
  getFillColorByLineColor,
  indexDataMap,
  isIndexType,
  isKLineDrawObj,
  page,
  plotHeight,
  reset_draw_top_left_hocl_text,
  type SeriesValues,
  stackedPanelsOf,
  type TopLeftTextItem,
  webChart_GetPanelParamByName,
  webChart_ToolType,
  webchartKLineDataMap,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { currentPanel, useChartStore } from '../stores/chart'

/** The row of an indicator. */
export interface LegendRow {
  readonly name: string
  /** The name of the panel on which the indicator is painted. */
  readonly draw_where: string
  /** The title, then the values. */
  leftTopTextArr: readonly TopLeftTextItem[]
}

/** The legend rows of one panel. */
interface LegendSection {
  readonly name: string
  /** The top of the panel in the chart, px. */
  y: number
  /** The height of the panel's plot area, px. */
  height: number
  readonly indicatorsList: readonly LegendRow[]
}

const layoutDelayMs = 150
/** The sum of the distances between the legend and both edges of the plot area, px. */
const margin = 12

/** Returns the engine's texts for an indicator: its title, then its values. */
const legendTextsOf = (indicatorName: string): readonly TopLeftTextItem[] =>
  indexDataMap[indicatorName]?._top_left_TextArr ?? []

const copyTexts = (texts: readonly TopLeftTextItem[]): TopLeftTextItem[] => texts.map((item) => ({ ...item }))

const areSameTexts = (texts: readonly TopLeftTextItem[], otherTexts: readonly TopLeftTextItem[]): boolean =>
  texts.length === otherTexts.length &&
  texts.every(({ text, color }, i) => text === otherTexts[i].text && color === otherTexts[i].color)

const displayedFields = ['o', 'h', 'l', 'c', 'v', 'sell', 'buy'] as const

/** Whether an object has a row. The volumes at the bottom of the main panel have none: they belong to the bars. */
const hasRow = (obj: DrawObj) => isIndexType(obj) && obj.type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM

/** Creates the rows for the indicators on a panel. */
function createRows(panelName: string): LegendRow[] {
  const indicators = _drawObjArray.filter((obj) => hasRow(obj) && obj.draw_where === panelName)
  return indicators.map(({ name }) =>
    shallowReactive({ name, draw_where: panelName, leftTopTextArr: copyTexts(legendTextsOf(name)) }),
  )
}

const plotBoundsOf = (panel: _PanelParam) => ({ y: panel.y, height: plotHeight(panel) })

const setCssVariable = (name: string, value = '') => document.documentElement.style.setProperty(`--${name}`, value)

export function useLegend() {
  const chart = useChartStore()
  /** The section of the main panel comes first, then those of the sub-panels from top to bottom. */
  const sections = shallowRef<LegendSection[]>([])
  const bar = shallowRef<SeriesValues>()

  function updateValues(): void {
    const series = _drawObjArray.find((obj) => isKLineDrawObj(obj) && obj.belong === chart.panelName)
    if (!series) return
    const values = webchartKLineDataMap[series.name]?.current_holcData
    if (values) updateBar(values)
    for (const section of sections.value) section.indicatorsList.forEach(updateTexts)
  }

  function updateBar(values: SeriesValues): void {
    const hasChanged = displayedFields.some((field) => values[field] !== bar.value?.[field])
    if (hasChanged) bar.value = { ...values }
  }

  function updateTexts(row: LegendRow): void {
    const texts = legendTextsOf(row.name)
    if (!areSameTexts(texts, row.leftTopTextArr)) row.leftTopTextArr = copyTexts(texts)
  }

  function createSections(): void {
    const panel = currentPanel()
    if (!panel) {
      sections.value = []
      return
    }
    setCssVariable('chart-content-width', `${panel.width - panel.y_axis.width - margin}px`)
    sections.value = stackedPanelsOf(panel).map((stackedPanel) =>
      shallowReactive({
        name: stackedPanel.name,
        ...plotBoundsOf(stackedPanel),
        indicatorsList: createRows(stackedPanel.name),
      }),
    )
    reset_draw_top_left_hocl_text()
  }

  /** Updates the positions of the sections after the user has moved the border of a panel. */
  function updateSectionPositions(): void {
    for (const section of sections.value) {
      const panel = webChart_GetPanelParamByName(section.name)
      if (panel) Object.assign(section, plotBoundsOf(panel))
    }
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  /**
   * Creates the sections again: at once if the engine passes a panel or true, otherwise after a delay, when
   * all changes are complete.
   */
  function updateSections(isImmediate?: unknown): void {
    clearTimeout(timer)
    if (isImmediate) createSections()
    else timer = setTimeout(createSections, layoutDelayMs)
  }

  function updateCssColours(): void {
    const theme = currentPanel()?._themeOption
    if (!theme) return
    setCssVariable('chart-bg-color', getFillColorByLineColor(theme.backgroundColor, 15))
    setCssVariable('chart-fore-color', theme.foregroundColor)
    setCssVariable('ind-fore-color', getFillColorByLineColor(theme.foregroundColor, 70))
    setCssVariable('chart-line-color', theme.axisColor)
  }

  Object.assign(page, {
    webchart_setTopLeftTextColor: updateCssColours,
    webchart_update_topLeftData: updateValues,
    webChart_create_boundaryLine: updateSections,
    webchart_resize_setPannelListLine: updateSections,
  })
  updateCssColours()
  createSections()
  eventBus.on('clearIndexData', () => {
    sections.value = []
  })
  return { sections, bar, updateSectionPositions }
}
