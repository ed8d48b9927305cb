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

/** Returns the entry of an indicator in a template. Indicators on a sub-panel also have the name of this panel. */
function templateEntryOf({ type, strandOption, belong, draw_where, y_control }: DrawObj): TemplateIndicator {
  const entry: TemplateIndicator = { type, setting: _webchart_obj_copy(strandOption, true) }
  if (draw_where === belong) entry.drawInMain = true
  else entry.panelName = draw_where
  if (y_control === belong) entry.yInMain = true
  return entry
}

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
  const panelInfo = _webchart_obj_copy(webChart_GetPanelStyle(panelName), true)
  // The template gets the theme that the user sees.
  delete panelInfo._themeOption.replacedTheme
  return {
    name,
    desc: indicators.map(({ strandOption }) => strandOption.name).join(),
    drawList: drawings.map(savedCopy),
    indexList: indicators.map(templateEntryOf),
    panelInfo,
  }
}

/**
 * Returns all settings of an indicator in a default template. The service's default templates contain only the options
 * that differ from the factory settings.
 */
function completeSettings({ type, ...values }: TemplateIndicator): DrawObj['strandOption'] {
  // A new copy of the factory settings, which may be changed here.
  const settings = webChart_IndexOptionsDefault()[Number(type)]
  const options = Array.isArray(settings?.option) ? settings.option : []
  for (const option of options) {
    if (option.name in values) Object.assign(option, { value: values[option.name] })
  }
  return settings
}

/** Converts an indicator of a default template to the form that the user's templates have. */
function completeEntry(entry: TemplateIndicator): TemplateIndicator {
  const isInMainPanel = drawInMainIndexList.includes(Number(entry.type))
  return {
    type: entry.type,
    setting: completeSettings(entry),
    drawInMain: isInMainPanel,
    yInMain: isInMainPanel,
  }
}

/**
 * Creates an indicator of a template for a chart. The engine creates a sub-panel for a new name in `draw_where`, and a
 * price axis for a new name in `y_control`.
 */
function createIndicator(entry: TemplateIndicator, mainPanelName: string): DrawObj {
  const { type, setting = {}, drawInMain, yInMain } = entry
  const panelName = drawInMain ? mainPanelName : webChart_CreatePanelNameByPrefix(mainPanelName)
  const axisName = yInMain ? mainPanelName : webChart_CreatePanelNameByPrefix(mainPanelName)
  const placement = { belong: mainPanelName, draw_where: panelName, y_control: axisName }
  return { ...createNewDrawingObj(Number(type)), ...placement, strandOption: setting }
}

/** Creates the objects of a template for a chart. */
function createObjects(template: ChartTemplate, { name: mainPanelName, stock }: _PanelParam): DrawObj[] {
  const { isDefault, indexList = [], drawList = [] } = template
  const entries = isDefault ? indexList.map(completeEntry) : indexList
  const savedDrawings = isDefault ? [] : drawList

  /** Maps the names of the panels in the template to those of the new panels. */
  const newPanelNames = new Map<string | undefined, string>()
  const indicators: DrawObj[] = []
  for (const entry of entries) {
    // Only indicators that this release doesn't know have no settings.
    if (!entry.setting) continue
    const indicator = createIndicator(entry, mainPanelName)
    indicators.push(indicator)
    // Indicators that shared a panel get one each. The drawings of that panel move to the first of them.
    if (!newPanelNames.has(entry.panelName)) newPanelNames.set(entry.panelName, indicator.draw_where)
  }

  const drawings = savedDrawings.map((drawing) => {
    const belong = newPanelNames.get(drawing.belong) ?? mainPanelName
    // The name must be new, because the original drawing may still exist on the chart for another symbol.
    const name = webChart_CreatePanelNameByPrefix('tool')
    return { ...drawing, ...symbolIdentity(stock), name, belong }
  })
  return [...indicators, ...drawings]
}

export function applyTemplate(template: ChartTemplate): void {
  const panel = currentPanel()
  if (!panel) return
  replaceChartContent(panel, createObjects(template, panel), readTemplateStyle(panel.name, template.panelInfo))
}
