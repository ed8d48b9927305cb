/** Default style of the volume rows in volume profiles, for indicators and drawing tools. */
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

export const volumeRowStyle = () => ({
  volumnType: 1,
  showRow: 1,
  showNum: 0,
  fontColor: '#1F2533',
  valueAreaColor: '#2864FFb3',
  volumnDownColor: '#FBC02D40',
  disValueAreaColor: '#2864FF40',
  numberDownColor: '#FBC02Db3',
  ...valueAreaLines(false),
  showPOC: true,
  pocLineColor: '#F44436',
  pocLineWidth: 1,
  pocLineStyle: SOLID,
  bgFillColor: '#2864FF0f',
  paddingSize: [4, 2],
  hideLineWidth: true,
  hideLineStyle: true,
})
