/**
 * Default settings of the volume profiles, the market profile, the volume deltas and the volume-weighted average price.
 */
import { webChart_LineType } from '../enumerations'
import { applyToEnum } from '../priceSource'
import { primaryColor } from '../primaryColor'
import { pocLineAndBackground, valueAreaLines } from '../profileStyles'
import { webChart_ToolType as T } from '../toolTypes'
import type { IndexOptionEntry, IndexRows } from './shared'

/**
 * Builds the rows of the profile, delta and VWAP indicators, keyed by tool type number. Most
 * settings here are flat fields for a custom panel named by `componentName`, so `option` is `true`
 * instead of a list of parameters. Rows are layered by object spread: shared defaults come first
 * and the fields of one indicator last, so the order of the spreads decides which value wins. The
 * constants below are evaluated once when the module loads, while `profileIndicators` assembles
 * new rows on each call.
 */
const { SOLID } = webChart_LineType

/** Creates the styles of volume rows, for volume profiles and for the volumes beside a market profile. */
const rowStyle = () => ({
  volumnType: 1,
  lineWidth: 2,
  lineStyle: SOLID,
  lineColor: primaryColor,
  showRow: 1,
  showNum: 0,
  fontColor: '#1F2533',
  fontSize: 14,
  valueAreaColor: '#2864FFb3',
  volumnDownColor: '#FBC02D40',
  disValueAreaColor: '#2864FF40',
  numberDownColor: '#FBC02Db3',
  ...valueAreaLines(false),
  showPOC: true,
  showDevPOC: false,
  showNumArea: false,
  ...pocLineAndBackground(),
})

/**
 * Spread into the rows that store these three flags: TPO and its nested `vp`, PVP, and through
 * `session` also SVP and SVP HD. The AAVP and VRVP rows don't receive them from here.
 */
const withoutExtension = { extendVAH: false, extendVAL: false, extendPOC: false }
/** For indicators whose settings have a custom panel (`componentName`), instead of lists of parameters and styles. */
const withCustomPanel = { option: true, styleList: true } as const

/**
 * `extraOptions` is spread last so that it can replace a default: SVP HD turns `width` from 30
 * into 50, and VRVP turns `direction` from 'left' into 'right'. Since its type is just `object`,
 * the compiler doesn't notice a misspelled field, which would be added beside the default.
 */
const volumeProfile = (key: string, name: string, label: string, extraOptions: object): IndexOptionEntry => ({
  key,
  name,
  label,
  introKey: 'profilesVPIntro',
  componentName: 'profilesAAVP',
  ...withCustomPanel,
  volumnPoint: 70,
  width: 30,
  direction: 'left',
  spaceBetween: false,
  extendRight: false,
  lock: false,
  ...rowStyle(),
  ...extraOptions,
})

/**
 * Used by AAVP, PVP, SVP and VRVP. SVP HD leaves it out, so its row has no `layout` or `rowCount`.
 */
const rows = { layout: 0, rowCount: 24 }
/**
 * The default times span a whole day, from '00:00' to '24:00'. This must stay below
 * `withoutExtension`, which is read as soon as the module loads.
 */
const session = { startTime: '00:00', endTime: '24:00', utc: '', timezone: '', ...withoutExtension }

/**
 * Sets `option` to `true` but no `styleList`, so `withCustomPanel` doesn't fit here. Colours are
 * flat fields instead, in pairs for rise and fall. The single level at '0.00' is created inside
 * the function, so the two delta rows don't share it.
 */
const deltaEntry = (
  head: Pick<IndexOptionEntry, 'key' | 'name' | 'label' | 'introKey'>,
  topLeftTitle: string,
  anchorPeriod: string,
): IndexOptionEntry => ({
  ...head,
  componentName: 'profilesDelta',
  option: true,
  topLeftTitle,
  anchorPeriod,
  volumeDelta: true,
  bodyColorRice: '#018100a5',
  bodyColorFail: '#ff0100a5',
  lineColorRice: '#018100a5',
  lineColorFail: '#ff0100a5',
  borderColorRice: '#018100a5',
  borderColorFail: '#ff0100a5',
  horizontals: [
    {
      show: true,
      label: 'chart.tool_line_horizontal',
      lineStyle: SOLID,
      lineWidth: 1,
      value: '0.00',
      lineColor: '#000000a5',
    },
  ],
})

/** Creates the styles of one band: its upper line, its lower line and the fill between them. */
const vwapBandStyles = (key: string, upperColor: string, lowerColor: string, fillColor: string) => {
  // Common to the three styles of a band, and spread last in each. `diff` gives the side, 1 for
  // the upper line and -1 for the lower one; the background has none.
  const line = { show: true, lineStyle: SOLID, lineWidth: 1 }
  return [
    { label: 'chart.Upper', key, type: 'line', lineColor: upperColor, diff: 1, ...line },
    { label: 'chart.Lower', key, type: 'line', lineColor: lowerColor, diff: -1, ...line },
    { label: 'chart.background', key, type: 'background', lineColor: fillColor, ...line },
  ]
}

/**
 * `externLine` yields the keys root1, root2 and root3 with the values 1, 2 and 3. The same keys
 * are passed to `vwapBandStyles`, so both must change together; three bands of three styles give
 * nine entries in `lineList`. In TPO, `vp` holds its own row styles, so their `fontColor`, a
 * single colour, doesn't overwrite the outer list of four. FRVP has only its names, so code that
 * reads its other settings must expect undefined.
 */
export const profileIndicators = (): IndexRows => ({
  [T.INDEX_PROFILES_TPO]: {
    key: 'tpo',
    name: 'TPO',
    label: 'ProfilesTPO',
    introKey: 'tpoIntro',
    componentName: 'profilesTPO',
    ...withCustomPanel,
    period: 2,
    periodLength: 5,
    TPOWidth: 30,
    TPOHeightType: 'Auto',
    TPOHeight: 50,
    IBR: 2,
    volumnPoint: 70,
    expand: false,
    ...withoutExtension,
    blockBg: ['rgb(244, 67, 54)', 'rgb(76, 175, 80)', 'rgb(0, 188, 212)', 'rgb(103, 58, 183)'],
    fontColor: ['#fff', '#fff', '#fff', '#fff'],
    unValueAreaOpacity: 30,
    showPOC: true,
    pocBg: 'rgb(0, 0, 0)',
    extendPocBg: '#0000001a',
    showBlock: true,
    showText: true,
    ...valueAreaLines(true),
    showMid: false,
    midPointColor: '#ff0000',
    showOpen: false,
    openPointColor: 'rgb(76, 76, 76)',
    showClose: false,
    closePointColor: 'rgb(76, 76, 76)',
    vpDirection: 'left',
    vp: { ...rowStyle(), width: 70, ...withoutExtension },
  },
  [T.INDEX_PROFILES_AAVP]: volumeProfile('aavp', 'AAVP', 'ProfilesAAVP', { ...rows, timeType: 3, length: 20 }),
  [T.INDEX_PROFILES_FRVP]: { key: 'frvp', name: 'frvp', label: 'ProfilesFRVP' },
  [T.INDEX_PROFILES_PVP]: volumeProfile('pvp', 'PVP', 'ProfilesPVP', {
    ...rows,
    ...withoutExtension,
    periodType: -2,
    periodLength: 20,
  }),
  [T.INDEX_PROFILES_SVP]: volumeProfile('svp', 'SVP', 'ProfilesSVP', { ...rows, ...session }),
  [T.INDEX_PROFILES_SVP_HD]: volumeProfile('svpHd', 'SVP HD', 'ProfilesSVPHD', { ...session, width: 50 }),
  [T.INDEX_PROFILES_VRVP]: volumeProfile('vrvp', 'VRVP', 'ProfilesVRVP', { ...rows, direction: 'right' }),
  [T.INDEX_PROFILES_DELTA]: deltaEntry(
    { key: 'delta', name: 'VD', label: 'ProfilesDELTA', introKey: 'profilesDeltaIntro' },
    'Volume Delta',
    'M1',
  ),
  [T.INDEX_PROFILES_CVD]: deltaEntry(
    { key: 'Computed Volume Delta', name: 'CVD', label: 'ProfilesCAD', introKey: 'profilesCADIntro' },
    'CVD',
    'W1',
  ),
  [T.INDEX_PROFILES_VWAP]: {
    key: 'Volume Weighted Average Price',
    name: 'VWAP',
    label: 'ProfilesVWAP',
    introKey: 'profilesVWAPIntro',
    componentName: 'profilesVWAP',
    ...withCustomPanel,
    topLeftTitle: 'VWAP',
    computedType: 2,
    applyTo: applyToEnum.hlc,
    showPriceLabel: true,
    periodMode: 2,
    shift: 0,
    sdMultiple: 1,
    externLine: [1, 2, 3].map((value) => ({ show: true, key: `root${value}`, value })),
    baseLine: { label: 'VWAP', key: 'base', lineColor: '#ff0000a5', lineWidth: 1, lineStyle: SOLID },
    lineList: [
      ...vwapBandStyles('root1', '#4CAF50ac', '#03897Bac', '#ff0000a5'),
      ...vwapBandStyles('root2', '#808103af', '#808103af', '#ffff00a5'),
      ...vwapBandStyles('root3', '#03897Baf', '#03897Baf', '#00ff00a5'),
    ],
  },
})
