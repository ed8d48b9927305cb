/** What is stored of a panel, with its chart and in templates, and how that is read again. */
import { asKept } from '../objects/transientState'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { themeType, webchart_kLine_theme_options } from '../state/themes'
import { adjustment, webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import { defaultFootprint } from '../vocabulary/footprintOptions'
import { existing } from './changes'
import { notNeedSyncKey, type PanelStyle, panelDefaults, styleFields } from './panelParam'
import { type Checks, isWithin, readFields } from './storedFields'
import { inPageColours } from './theme'

const isOneOf = (codes: Readonly<Record<string, number>>) => (stored: unknown) =>
  Object.values(codes).some((code) => code === stored)
const periodCode = /^(Tick|S|M|H|D|W|MN)([1-9]\d{0,3})?$/

/** Values beyond these would hide a chart, stop the page or take the chart for a part of another one. */
const checks: Checks = {
  period: (stored) => typeof stored === 'string' && periodCode.test(stored),
  hItemFixed: isWithin(10, 1000),
  vItemFixed: isWithin(Number.MIN_VALUE, Number.MAX_VALUE),
  num_per_page: isWithin(50, 5000),
  k_line_type: isOneOf(webChart_KLineType),
  adjustment: isOneOf(adjustment),
  panel_type: (stored) => stored === webChartPanelType.main,
  belong: (stored) => stored === '',
  lineWidth: isWithin(0, 50),
  ATRLength: isWithin(1, 5000),
  tick: isWithin(1, Number.MAX_VALUE),
  // A theme whose colours were changed one by one has none.
  type: (stored) => stored === '' || isWithin(themeType.light, themeType.dark)(stored),
}

/** What is stored of a main panel, as it can go on a chart. Only the fields that are given; a new panel has all others. */
export function readPanelFields<Stored extends Partial<_PanelParam>>(name: string, stored: Stored): Stored {
  const ownTheme = webchart_kLine_theme_options(stored._themeOption?.type ?? 0) ?? webchart_kLine_theme_options(0)
  const usual = { ...panelDefaults(name), _themeOption: ownTheme, _volume_foot_option: defaultFootprint() }
  const given = Object.entries(usual).filter(([field]) => field in stored)
  return { ...readFields(stored, Object.fromEntries(given), checks), ...('name' in stored && { name }) } as Stored
}

/** The look that a template gives a chart. The price step of a grid cell belongs to the symbol. */
export function readTemplateLook(name: string, stored: Partial<PanelStyle> = {}): Partial<PanelStyle> {
  const { vItemFixed, ...look }: Partial<PanelStyle> = readPanelFields(name, { ...stored })
  return inPageColours(look)
}

/** The look of a chart, for templates. Its line styles and theme are the panel's own records: copy what you keep. */
export function webChart_GetPanelStyle(panelName: string): PanelStyle {
  const panel = existing(panelName)
  return Object.fromEntries(styleFields.map((field) => [field, panel[field]])) as PanelStyle
}

/** What is saved of a panel, as plain data: also what it is created from when its chart is opened again. */
export function webChart_GetPanelSyncInfo(panelName: string, panel?: _PanelParam): Partial<_PanelParam> | undefined {
  const source = panel ?? webChart_GetPanelParamByName(panelName)
  if (!source) return undefined
  // The skipped fields are the heavy ones: other panels, elements, thousands of time slots.
  const saved = Object.entries(asKept(source)).filter(([field]) => !notNeedSyncKey.includes(field))
  return JSON.parse(JSON.stringify(Object.fromEntries(saved)))
}
