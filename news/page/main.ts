/**
 * The script of both news pages. Makes functions and values global, for the host and for other scripts, and listens for
 * taps.
 * It runs once, before the last statement of the page, which calls `setHtmlText` or `analystHtmlText`.
 */
import { setHtmlText, symbolStr } from './articlePage'
import { analyst, doAnalystQua, firstHtmlDom, placeEntryLabels, speedAdmissionClass } from './card'
import { fitArticle } from './fit'
import { getpageHeight, h5pageHeight, setSize } from './height'
import { doNativeMethod } from './host'
import { langeuageText, langName, mhost } from './languages'
import { colorRgb } from './look'
import { chartResize, getKlineData, initChart } from './miniChart'
import { addPlusMinus, format450, nubString, removePlusMinus } from './numbers'
import { analystHtmlText } from './opinionPage'
import { initMessageData, quaOpenClose } from './quotes'
import { mainWidth } from './scaling'
import { clickShear } from './share'
import { PHONE_TYPE, page } from './state'
import { collectInfor, listenForTaps } from './taps'
import { anhei, dark_js_type, dark_type, white_js_type, white_type } from './theme'
import { arMonth, changeTime, enMonth, formatDates, idMonth, msMonth, stirngZero, thMonth, timeAgo } from './time'

const hostCalls = {
  setHtmlText,
  analystHtmlText,
  getpageHeight,
  h5pageHeight,
  setSize,
  anhei,
  clickShear,
  collectInfor,
  getKlineData,
  chartResize,
  quaOpenClose,
  initMessageData,
}

const helpers = {
  PHONE_TYPE,
  langeuageText,
  dark_type,
  white_type,
  dark_js_type,
  white_js_type,
  doNativeMethod,
  mainWidth,
  colorRgb,
  symbolStr,
  changeTime,
  timeAgo,
  formatDates,
  enMonth,
  msMonth,
  idMonth,
  arMonth,
  thMonth,
  stirngZero,
  nubString,
  format450,
  addPlusMinus,
  removePlusMinus,
  mhost,
  langName,
  doAnalystQua,
  firstHtmlDom,
  analyst,
  speedAdmissionClass,
  initChart,
}

Object.assign(window, hostCalls, helpers)
// The host and the console can read the page's current values as global variables.
for (const name of Object.keys(page) as (keyof typeof page)[]) {
  Object.defineProperty(window, name, { get: () => page[name], configurable: true })
}

listenForTaps()
window.addEventListener('resize', placeEntryLabels)
window.addEventListener('resize', fitArticle)
document.fonts?.addEventListener('loadingdone', placeEntryLabels)
