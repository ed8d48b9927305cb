/** Size of the plot area: the panel without its price axis on the right and its time axis at the bottom. */
import type { _PanelParam } from './records'

export const plotWidth = ({ width, y_axis }: _PanelParam): number => width - (y_axis.visibility ? y_axis.width : 0)

export const plotHeight = ({ height, x_axis }: _PanelParam): number => height - (x_axis.visibility ? x_axis.height : 0)
