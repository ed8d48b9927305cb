/** What a chart template holds: makes one from the chart on show, and lays one over it. */
import {
  type _PanelParam,
  _webchart_obj_copy,
  atRest,
  createNewDrawingObj,
  type DrawObj,
  drawInMainIndexList,
  isDrawType,
  isIndexType,
  readTemplateLook,
  replaceAll,
  shortStock,
  webChart_CreatePanelNameByPrefix,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelStyle,
  webChart_IndexOptionsDefault,
  webChart_ToolType,
} from '../../webchart/engine'
import type { ChartTemplate, TemplateIndicator } from '../records'
import { currentPanel } from '../stores/chart'

/** The chart on show as a template. Its own volume bars belong to every chart, and drawings to the symbol they were made on. */
export function templateOf({ name: panelName, stock }: _PanelParam, name: string): ChartTemplate {
  const objects = webChart_GetAllDrawIndexFromPanel(panelName)
  const drawings = objects.filter((obj) => isDrawType(obj) && obj.symbolId === stock?.symbolId)
  const indicators = objects.filter(
    (obj) => isIndexType(obj) && obj.type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
  )
  return {
    name,
    desc: indicators.map(({ strandOption }) => strandOption.name).join(),
    drawList: drawings.map(atRest),
    indexList: indicators.map(({ type, strandOption, belong, draw_where, y_control }) => ({
      type,
      setting: _webchart_obj_copy(strandOption, true),
      ...(draw_where === belong ? { drawInMain: true } : { panelName: draw_where }),
      ...(y_control === belong && { yInMain: true }),
    })),
    panelInfo: _webchart_obj_copy(webChart_GetPanelStyle(panelName), true),
  }
}

/** The service's own templates name the options that differ from an indicator's usual ones. */
function defaultSetting({ type, ...values }: TemplateIndicator): DrawObj['strandOption'] {
  const setting = webChart_IndexOptionsDefault()[Number(type)]
  if (Array.isArray(setting?.option)) {
    for (const option of setting.option)
      if (option.name in values) Object.assign(option, { value: values[option.name] })
  }
  return setting
}

/** The objects that a template brings onto a chart. What was below the chart gets a panel of its own there. */
function objectsOf({ isDefault, indexList = [], drawList = [] }: ChartTemplate, panel: _PanelParam): DrawObj[] {
  const { name: belong, stock } = panel
  const newPanelName = () => webChart_CreatePanelNameByPrefix(belong)
  const newPanels = new Map<string | undefined, string>()
  const indicators = indexList.flatMap((entry) => {
    const type = Number(entry.type)
    const isInMain = isDefault ? drawInMainIndexList.includes(type) : entry.drawInMain
    const draw_where = isInMain ? belong : newPanelName()
    const y_control = (isDefault ? isInMain : entry.yInMain) ? belong : newPanelName()
    const strandOption = isDefault ? defaultSetting(entry) : entry.setting
    if (!newPanels.has(entry.panelName)) newPanels.set(entry.panelName, draw_where)
    return strandOption ? { ...createNewDrawingObj(type), belong, draw_where, y_control, strandOption } : []
  })
  const drawings = (isDefault ? [] : drawList).map((drawing) => ({
    ...drawing,
    // The one that was copied may still be there, for another symbol.
    name: webChart_CreatePanelNameByPrefix('tool'),
    belong: newPanels.get(drawing.belong) ?? belong,
    ...shortStock(stock),
  }))
  return [...indicators, ...drawings]
}

export function applyTemplate(template: ChartTemplate): void {
  const panel = currentPanel()
  if (!panel) return
  replaceAll(panel, objectsOf(template, panel), readTemplateLook(panel.name, template.panelInfo))
}
