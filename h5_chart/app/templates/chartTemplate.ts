/** Creates templates from charts, and applies them to the current chart. */
import {
  type _PanelParam,
  _webchart_obj_copy,
  createNewDrawingObj,
  type DrawObj,
  drawInMainIndexList,
  isDrawType,
  isIndexType,
  readTemplateStyle,
  replaceChartContent,
  savedCopy,
  symbolIdentity,
  webChart_CreatePanelNameByPrefix,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelStyle,
  webChart_IndexOptionsDefault,
  webChart_ToolType,
} from '../../webchart/engine'
import type { ChartTemplate, TemplateIndicator } from '../records'
import { currentPanel } from '../stores/chart'

/**
 * Creates a template from a chart. The template contains the drawings for the current symbol, and all indicators except
 * the volume below the bars, which every chart has.
 */
export function createTemplate({ name: panelName, stock }: _PanelParam, name: string): ChartTemplate {
  const objects = webChart_GetAllDrawIndexFromPanel(panelName)
  const drawings = objects.filter((obj) => isDrawType(obj) && obj.symbolId === stock?.symbolId)
  const indicators = objects.filter(
    (obj) => isIndexType(obj) && obj.type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
  )
  return {
    name,
    desc: indicators.map(({ strandOption }) => strandOption.name).join(),
    drawList: drawings.map(savedCopy),
    indexList: indicators.map(({ type, strandOption, belong, draw_where, y_control }) => ({
      type,
      setting: _webchart_obj_copy(strandOption, true),
      ...(draw_where === belong ? { drawInMain: true } : { panelName: draw_where }),
      ...(y_control === belong && { yInMain: true }),
    })),
    panelInfo: _webchart_obj_copy(webChart_GetPanelStyle(panelName), true),
  }
}

/**
 * Returns all settings of an indicator in a default template. The service's default templates contain only the options
 * that differ from the factory settings.
 */
function completeSettings({ type, ...values }: TemplateIndicator): DrawObj['strandOption'] {
  const settings = webChart_IndexOptionsDefault()[Number(type)]
  if (Array.isArray(settings?.option)) {
    for (const option of settings.option)
      if (option.name in values) Object.assign(option, { value: values[option.name] })
  }
  return settings
}

/** Creates the objects of a template for a chart. Indicators that were in a sub-panel get a new one. */
function createObjects({ isDefault, indexList = [], drawList = [] }: ChartTemplate, panel: _PanelParam): DrawObj[] {
  const { name: belong, stock } = panel
  const createPanelName = () => webChart_CreatePanelNameByPrefix(belong)
  const newPanelNames = new Map<string | undefined, string>()
  const indicators = indexList.flatMap((entry) => {
    const type = Number(entry.type)
    const isInMainPanel = isDefault ? drawInMainIndexList.includes(type) : entry.drawInMain
    const draw_where = isInMainPanel ? belong : createPanelName()
    const y_control = (isDefault ? isInMainPanel : entry.yInMain) ? belong : createPanelName()
    const strandOption = isDefault ? completeSettings(entry) : entry.setting
    if (!newPanelNames.has(entry.panelName)) newPanelNames.set(entry.panelName, draw_where)
    return strandOption ? { ...createNewDrawingObj(type), belong, draw_where, y_control, strandOption } : []
  })
  const drawings = (isDefault ? [] : drawList).map((drawing) => ({
    ...drawing,
    // The name must be new, because the original drawing may still exist on the chart for another symbol.
    name: webChart_CreatePanelNameByPrefix('tool'),
    belong: newPanelNames.get(drawing.belong) ?? belong,
    ...symbolIdentity(stock),
  }))
  return [...indicators, ...drawings]
}

export function applyTemplate(template: ChartTemplate): void {
  const panel = currentPanel()
  if (!panel) return
  replaceChartContent(panel, createObjects(template, panel), readTemplateStyle(panel.name, template.panelInfo))
}
