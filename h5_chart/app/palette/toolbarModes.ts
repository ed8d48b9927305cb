/**
 * How the toolbar with the favourite drawing tools is shown: horizontal, vertical, or hidden. These are the values of
 * the setting `showDrawTool`, with the names of their preview pictures.
 */
export const toolbarModes = [
  { value: 1, label: 'chart.displayH', picture: 'setting/drawTool_h' },
  { value: 2, label: 'chart.displayV', picture: 'setting/drawTool_v' },
  { value: 0, label: 'chart.hide', picture: 'setting/drawTool_hide' },
] as const

/** Returns the mode for a value of the setting `showDrawTool`. Older settings have `false` instead of 0. */
export const toolbarModeOf = (showDrawTool: number | boolean) =>
  toolbarModes.find(({ value }) => value === Number(showDrawTool)) ?? toolbarModes[2]
