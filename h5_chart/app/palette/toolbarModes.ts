/** How the favourite tools stand over the chart: the choices of the setting `showDrawTool`, each with its preview picture. */
export const barModes = [
  { value: 1, label: 'chart.displayH', picture: 'setting/drawTool_h' },
  { value: 2, label: 'chart.displayV', picture: 'setting/drawTool_v' },
  { value: 0, label: 'chart.hide', picture: 'setting/drawTool_hide' },
] as const

/** Old settings hold `false` for the hidden bar. */
export const barModeOf = (showDrawTool: number | boolean) =>
  barModes.find(({ value }) => value === Number(showDrawTool)) ?? barModes[2]
