/** Default styles that the indicators and the drawing tools for volume profiles share. */
import { webChart_LineType } from './enumerations'

const { SOLID } = webChart_LineType

/** Creates the styles of the lines at the upper and the lower end of the value area. */
export const valueAreaLines = (showValueArea: boolean) => ({
  showVAH: showValueArea,
  vahLineColor: '#00B18A',
  vahLineWidth: 1,
  vahLineStyle: SOLID,
  showVAL: showValueArea,
  valLineColor: '#00B18A',
  valLineWidth: 1,
  valLineStyle: SOLID,
})

/** Creates the style of the line at the price with the largest volume (POC), and of the background. */
export const pocLineAndBackground = () => ({
  pocLineColor: '#F44436',
  pocLineWidth: 1,
  pocLineStyle: SOLID,
  bgFillColor: '#2864FF0f',
  paddingSize: [4, 2],
  hideLineWidth: true,
  hideLineStyle: true,
})
