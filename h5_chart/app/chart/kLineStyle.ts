/** How the bars are shown: the one place that changes it, for the menu and for the legend. */
import { changePanel } from '../../webchart/engine'
import { currentPanel } from '../stores/chart'

export const changeKLineStyle = (type: number, record = true): void =>
  changePanel(currentPanel(), { k_line_type: type }, record ? undefined : false)
