/** Style panels of shapes, patterns, waves, forecasts, ranges and marks. */
import { t } from '../../locales/translator'
import { DrawToolType as D, drawToolLabel } from '../../tables/drawTools'
import {
  type Control,
  checkboxRow,
  colourPicker,
  group,
  lineRow,
  numberedOptions,
  type Option,
  opacitySlider,
  row,
  type StylePanel,
  type StyleRow,
  select,
  widthPicker,
} from '../styleRows'
import { fillRow, fontSize } from './shared'

/** Patterns and time cycles. Their line style is labelled "Lines", that of all other shapes "Border". */
const lineShapeTools: readonly number[] = [D.TIME_CYCLES, D.FORM_HEAD, D.FORM_XABCD, D.FORM_SAIF, D.FORM_TRIGONOMETRY]

/**
 * Only the label depends on the type. The line row has no path in either case, so it edits the
 * same fields of the drawing. The colour picker from `fillRow` is disabled while `showBg` is off.
 */
export const shapePolygon: StylePanel = ({ type }) => [
  group(
    t('chart.appearance'),
    lineRow(t(lineShapeTools.includes(type) ? 'chart.type_line' : 'chart.border')),
    fillRow(),
  ),
]

/**
 * The order matters, because `waveOptions` stores the index: `superLoop` is 0 and `subMicro` is 8.
 * Inserting a name in the middle would change the meaning of the values after it. Each name is
 * also the end of a translation key, such as `chart.wave_superLoop`.
 */
const waveDegrees = ['superLoop', 'bigLoop', 'loop', 'big', 'middle', 'small', 'fine', 'micro', 'subMicro']

/**
 * Values start at 0 here, so `numberedOptions`, which starts at 1, can't replace this. It is a
 * function so that the labels are translated each time the panel is built, not once when the
 * module loads.
 */
const waveOptions = (): Option[] => waveDegrees.map((degree, value) => ({ value, label: t(`chart.wave_${degree}`) }))

export const elliott: StylePanel = () => [
  group(t('chart.appearance'), lineRow(t('chart.type_line')), row(t('chart.rank'), select('waveType', waveOptions()))),
]

/**
 * The split treats the line break and the indentation as one separator, which gives ten names. A
 * space at either end of the text would add an empty name, and with it a row without a valid
 * setting.
 */
const forecastParts = `sourceText sourceBg sourceLine targetText targetBg targetLine
  successText successBg failedText failedBg`.split(/\s+/)

/**
 * Each part serves twice: `sourceText` gives the label key `chart.sourceText` and the setting
 * `sourceTextColor`. A new part therefore needs both a translation and a setting that follow this
 * pattern.
 */
export const priceForecast: StylePanel = () => [
  group(
    t('chart.appearance'),
    lineRow(t('chart.type_line')),
    ...forecastParts.map((part) => row(t(`chart.${part}`), colourPicker(`${part}Color`))),
  ),
]

// These labels are in English in all languages.
const barModes = ['HL Bars', 'OC Bars', 'Line - Close', 'Line - Open', 'Line - High', 'Line - Low', 'Line - HL/2']

/** Deletes the computed shape of the copied bars, so that it is computed again for the new mode. */
const deleteComputedShape = () => ({ barsInfo: [] })

/**
 * The modes are stored as 1 (`HL Bars`) to 7 (`Line - HL/2`). Choosing one also writes an empty
 * `barsInfo` through `linkedSettings`, even if the user picks the current mode again. The two
 * checkboxes below don't reset it.
 */
export const barsPattern: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(t('chart.noteLineColor'), colourPicker('lineColor')),
    row(t('chart.mode'), select('mode', numberedOptions(barModes), { linkedSettings: deleteComputedShape })),
    checkboxRow('mirror', t('chart.mirror')),
    checkboxRow('overturn', t('chart.overturn')),
  ),
]

/**
 * In the rows with two pickers, the first is for rising and the second for falling candles. The
 * wick has a single colour for both.
 */
export const ghostFeed: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(t('chart.candles'), colourPicker('riseSolidColor'), colourPicker('fallSolidColor')),
    row(t('chart.border'), colourPicker('riseFrameColor'), colourPicker('fallFrameColor')),
    row(t('chart.wick'), colourPicker('middleLineColor')),
    row(t('chart.alpha'), opacitySlider('opacity')),
  ),
]

/**
 * Each word completes both a setting and a translation key: `Top` gives `extendTop` and
 * `chart.extendTop`. The cast lets any tool type be looked up, with `undefined` as a possible
 * result.
 */
const extendableSides = {
  [D.DATE_RANGE]: ['Top', 'Bottom'],
  [D.PRICE_RANGE]: ['Left', 'Right'],
} as Readonly<Record<number, readonly string[] | undefined>>

/**
 * `DATE_PRICE_RANGE` has a row for its border but none for extending, as it isn't in
 * `extendableSides`. For `DATE_RANGE` and `PRICE_RANGE` it is the other way round.
 */
export const timeAndPriceRange: StylePanel = ({ type }) => {
  // The empty list makes the spread below add no rows for a type without extendable sides.
  const sides = extendableSides[type] ?? []
  return [
    group(
      t('chart.appearance'),
      row(t('chart.type_line'), colourPicker('lineColor'), widthPicker('lineWidth')),
      type === D.DATE_PRICE_RANGE &&
        checkboxRow('showFrame', t('chart.border'), colourPicker('frameLineColor'), widthPicker('frameLineWidth')),
      fillRow(),
      ...sides.map((side) => checkboxRow(`extend${side}`, t(`chart.extend${side}`))),
      row(t('chart.tag'), colourPicker('labelColor'), fontSize('labelFontSize')),
      checkboxRow('showLabelBg', t('chart.labelBackground'), colourPicker('labelFillColor')),
    ),
  ]
}

/**
 * `row` accepts an undefined label, so this needs no fallback as `lineRow` does.
 */
export const arrowMark: StylePanel = (drawing) => [
  group(t('chart.appearance'), row(drawToolLabel(drawing), colourPicker('fillColor'))),
]

/**
 * The values are stored as they stand, and `anchored_vwap` compares `calcMode` with `Percentage`.
 * Only the labels may be translated.
 */
const calculationOptions = (): Option[] => [
  { value: 'Standard Deviation', label: t('chart.StandardDeviation') },
  { value: 'Percentage', label: t('chart.Percentage') },
]
// The labels of the prices from which the average can be computed, in the order of the engine's codes.
const priceSources = ['Close', 'Open', 'High', 'Low', '(H+L)/2', '(H+L+C/3)', '(H+L+C+C/4)', '(O+H+L+C/4)']
/**
 * Drops the minus too, so "-1.5x" becomes "1.5". Several decimal points remain: "1.2.3" passes,
 * but it isn't a number, and without `normalize` the field returns to its previous value when the
 * user leaves it.
 */
const sanitizeDecimal = (text: string) => text.replace(/[^\d.]/g, '')

/** The indexes of the bands around the average. */
const bands = [0, 1, 2]

/** Creates the rows for the upper and the lower line of a band. */
const bandLineRows = (band: number): StyleRow[] =>
  ['Upper', 'Lower'].map((side, sideIndex) => {
    // The second index is 0 for the upper and 1 for the lower line, so the lower line of band 1 is
    // at `lineList.1.1`.
    const path = `lineList.${band}.${sideIndex}`
    // Labels count from 1 while the paths count from 0: band 0 is shown as "#1".
    const label = `${t(`chart.${side}`)} #${band + 1}`
    return checkboxRow(`${path}.selected`, label, colourPicker(`${path}.lineColor`), widthPicker(`${path}.lineWidth`))
  })

/**
 * The panel reads `calcMode`, so it is built again when the user changes the mode, and the unit
 * behind the multipliers follows.
 */
export const anchored_vwap: StylePanel = ({ calcMode }) => {
  // Every value other than `Percentage`, including a missing one, gets the translated word for a
  // multiple.
  const unit = calcMode === 'Percentage' ? '%' : t('chart.multiple')
  const multiplierField = (path: string): Control => ({ kind: 'text', path, sanitize: sanitizeDecimal, unit })
  // Band 0 uses the settings `bands0` and `bands0Multiple`, and its multiplier is disabled while
  // `bands0` is off. `bandLineRows` returns two rows for each band, hence the spreads in the
  // second group.
  return [
    group(
      t('chart.bands_calculation_mode'),
      row(t('chart.bands_calculation'), select('calcMode', calculationOptions())),
      ...bands.map((band) =>
        checkboxRow(
          `bands${band}`,
          `${t('chart.bands_multiplier')} #${band + 1}`,
          multiplierField(`bands${band}Multiple`),
        ),
      ),
      row(t('chart.base_price'), select('source', numberedOptions(priceSources))),
    ),
    group(
      t('chart.style'),
      row(t('chart.VWAP'), colourPicker('lineColor'), widthPicker('lineWidth')),
      ...bandLineRows(0),
      checkboxRow('tendency.showBg', `${t('chart.background')} #1`, colourPicker('tendency.lineColor')),
      ...bandLineRows(1),
      ...bandLineRows(2),
      checkboxRow('showPriceLabel', t('chart.priceLabel')),
    ),
  ]
}
