/** Converts panels into the data of saved charts and templates, and repairs this data when it is loaded. */
import { withoutPreview } from '../objects/transientState'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { themeType, webchart_kLine_theme_options } from '../state/themes'
import { adjustment, webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import { defaultFootprint } from '../vocabulary/footprintOptions'
import { requirePanel } from './changes'
import { createPanelDefaults, notNeedSyncKey, type PanelStyle, styleFields } from './panelParam'
import { type FieldChecks, isWithin, repairFields } from './storedFields'
import { withCurrentTheme } from './theme'

const createCodeCheck = (codes: Readonly<Record<string, number>>) => (stored: unknown) =>
  Object.values(codes).some((code) => code === stored)
const periodPattern = /^(Tick|S|M|H|D|W|MN)([1-9]\d{0,3})?$/

/**
 * Valid values of stored fields. Other values would hide the chart, block the page, or make the panel
 * a part of another chart.
 */
const checks: FieldChecks = {
  period: (stored) => typeof stored === 'string' && periodPattern.test(stored),
  hItemFixed: isWithin(10, 1000),
  vItemFixed: isWithin(Number.MIN_VALUE, Number.MAX_VALUE),
  num_per_page: isWithin(50, 5000),
  k_line_type: createCodeCheck(webChart_KLineType),
  adjustment: createCodeCheck(adjustment),
  panel_type: (stored) => stored === webChartPanelType.main,
  belong: (stored) => stored === '',
  lineWidth: isWithin(0, 50),
  ATRLength: isWithin(1, 5000),
  tick: isWithin(1, Number.MAX_VALUE),
  // The theme's code is empty if the user has changed its colours.
  type: (stored) => stored === '' || isWithin(themeType.light, themeType.dark)(stored),
}

/**
 * Returns the stored fields of a main panel, with defaults in place of invalid values. Missing fields aren't added,
 * because a new panel has defaults for them.
 */
export function repairPanelFields<Stored extends Partial<_PanelParam>>(name: string, stored: Stored): Stored {
  const defaultTheme = webchart_kLine_theme_options(stored._themeOption?.type ?? 0) ?? webchart_kLine_theme_options(0)
  const defaults = { ...createPanelDefaults(name), _themeOption: defaultTheme, _volume_foot_option: defaultFootprint() }
  const matchingDefaults = Object.entries(defaults).filter(([field]) => field in stored)
  const repaired = repairFields(stored, Object.fromEntries(matchingDefaults), checks) as Stored
  // The stored name may be valid, but that of another chart.
  return 'name' in stored ? { ...repaired, name } : repaired
}

/**
 * Returns the style that a template gives to a chart. The price step of a grid cell isn't included, because
 * it depends on the symbol.
 */
export function readTemplateStyle(name: string, stored: Partial<PanelStyle> = {}): Partial<PanelStyle> {
  const { vItemFixed, ...style }: Partial<PanelStyle> = repairPanelFields(name, { ...stored })
  return withCurrentTheme(style)
}

/**
 * Returns the style of a chart for templates. Its line styles and its theme are the panel's own records, so copy
 * them before you store them.
 */
export function webChart_GetPanelStyle(panelName: string): PanelStyle {
  const panel = requirePanel(panelName)
  return Object.fromEntries(styleFields.map((field) => [field, panel[field]])) as PanelStyle
}

/** Returns the data of a panel for saved charts. The panel is created from this data when the chart is opened again. */
export function webChart_GetPanelSyncInfo(panelName: string, panel?: _PanelParam): Partial<_PanelParam> | undefined {
  const sourcePanel = panel ?? webChart_GetPanelParamByName(panelName)
  if (!sourcePanel) return undefined
  // Removes the omitted fields first, because they are large: other panels, elements, and thousands of time slots.
  const savedFields = Object.entries(withoutPreview(sourcePanel)).filter(([field]) => !notNeedSyncKey.includes(field))
  const panelInfo: Partial<_PanelParam> = Object.fromEntries(savedFields)
  const { replacedTheme } = sourcePanel._themeOption ?? {}
  return JSON.parse(JSON.stringify(replacedTheme ? { ...panelInfo, _themeOption: replacedTheme } : panelInfo))
}
