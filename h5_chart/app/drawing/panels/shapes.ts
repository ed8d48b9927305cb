/** Style panels of shapes, patterns, waves, forecasts, ranges and marks. */
import { t } from '../../locales/translator'
import { DrawToolType as D, drawToolLabel } from '../../tables/drawTools'
import {
  checkboxRow,
  colourPicker,
  group,
  lineRow,
  type Option,
  opacitySlider,
  row,
  type StylePanel,
  select,
  widthPicker,
} from '../styleRows'
import { fillRow, fontSize } from './shared'

/** Patterns and time cycles. Their line style is labelled "Lines", that of all other shapes "Border". */
const lineShapeTools: readonly number[] = [D.TIME_CYCLES, D.FORM_HEAD, D.FORM_XABCD, D.FORM_SAIF, D.FORM_TRIGONOMETRY]

export const shapePolygon: StylePanel = ({ type }) => [
  group(
    t('chart.appearance'),
    lineRow(t(lineShapeTools.includes(type) ? 'chart.type_line' : 'chart.border')),
    fillRow(),
  ),
]

const waveDegrees = ['superLoop', 'bigLoop', 'loop', 'big', 'middle', 'small', 'fine', 'micro', 'subMicro']

export const elliott: StylePanel = () => [
  group(
    t('chart.appearance'),
    lineRow(t('chart.type_line')),
    row(
      t('chart.rank'),
      select(
        'waveType',
        waveDegrees.map((degree, value) => ({ value, label: t(`chart.wave_${degree}`) })),
      ),
    ),
  ),
]

const forecastParts = `sourceText sourceBg sourceLine targetText targetBg targetLine
  successText successBg failedText failedBg`.split(/\s+/)

export const priceForecast: StylePanel = () => [
  group(
    t('chart.appearance'),
    lineRow(t('chart.type_line')),
    ...forecastParts.map((part) => row(t(`chart.${part}`), colourPicker(`${part}Color`))),
  ),
]

// These labels are in English in all languages.
const barModes = ['HL Bars', 'OC Bars', 'Line - Close', 'Line - Open', 'Line - High', 'Line - Low', 'Line - HL/2']

export const barsPattern: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(t('chart.noteLineColor'), colourPicker('lineColor')),
    row(t('chart.mode'), {
      ...select(
        'mode',
        barModes.map((label, i) => ({ value: i + 1, label })),
      ),
      // The drawing is a copy of bars. Deletes its computed shape, so that the shape is
      // computed again for the new mode.
      linkedSettings: () => ({ barsInfo: [] }),
    }),
    checkboxRow('mirror', t('chart.mirror')),
    checkboxRow('overturn', t('chart.overturn')),
  ),
]

export const ghostFeed: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(t('chart.candles'), colourPicker('riseSolidColor'), colourPicker('fallSolidColor')),
    row(t('chart.border'), colourPicker('riseFrameColor'), colourPicker('fallFrameColor')),
    row(t('chart.wick'), colourPicker('middleLineColor')),
    row(t('chart.alpha'), opacitySlider('opacity')),
  ),
]

const extendableSides = {
  [D.DATE_RANGE]: ['Top', 'Bottom'],
  [D.PRICE_RANGE]: ['Left', 'Right'],
} as Readonly<Record<number, readonly string[] | undefined>>

export const timeAndPriceRange: StylePanel = ({ type }) => [
  group(
    t('chart.appearance'),
    row(t('chart.type_line'), colourPicker('lineColor'), widthPicker('lineWidth')),
    ...(type === D.DATE_PRICE_RANGE
      ? [checkboxRow('showFrame', t('chart.border'), colourPicker('frameLineColor'), widthPicker('frameLineWidth'))]
      : []),
    fillRow(),
    ...(extendableSides[type] ?? []).map((side) => checkboxRow(`extend${side}`, t(`chart.extend${side}`))),
    row(t('chart.tag'), colourPicker('labelColor'), fontSize('labelFontSize')),
    checkboxRow('showLabelBg', t('chart.labelBackground'), colourPicker('labelFillColor')),
  ),
]

export const arrowMark: StylePanel = (drawing) => [
  group(t('chart.appearance'), row(drawToolLabel(drawing), colourPicker('fillColor'))),
]

const calculationOptions = (): Option[] => [
  { value: 'Standard Deviation', label: t('chart.StandardDeviation') },
  { value: 'Percentage', label: t('chart.Percentage') },
]
// The labels of the prices from which the average can be computed, in the order of the engine's codes.
const priceSources = ['Close', 'Open', 'High', 'Low', '(H+L)/2', '(H+L+C/3)', '(H+L+C+C/4)', '(O+H+L+C/4)']
const sanitizeDecimal = (text: string) => text.replace(/[^\d.]/g, '')

export const anchored_vwap: StylePanel = ({ calcMode }) => {
  const unit = calcMode === 'Percentage' ? '%' : t('chart.multiple')
  const bandIndexes = [0, 1, 2]
  return [
    group(
      t('chart.bands_calculation_mode'),
      row(t('chart.bands_calculation'), select('calcMode', calculationOptions())),
      ...bandIndexes.map((i) =>
        checkboxRow(`bands${i}`, `${t('chart.bands_multiplier')} #${i + 1}`, {
          kind: 'text',
          path: `bands${i}Multiple`,
          sanitize: sanitizeDecimal,
          unit,
        }),
      ),
      row(
        t('chart.base_price'),
        select(
          'source',
          priceSources.map((label, i) => ({ value: i + 1, label })),
        ),
      ),
    ),
    group(
      t('chart.style'),
      row(t('chart.VWAP'), colourPicker('lineColor'), widthPicker('lineWidth')),
      ...bandIndexes.flatMap((i) => [
        ...['Upper', 'Lower'].map((side, sideIndex) => {
          const path = `lineList.${i}.${sideIndex}`
          const label = `${t(`chart.${side}`)} #${i + 1}`
          return checkboxRow(
            `${path}.selected`,
            label,
            colourPicker(`${path}.lineColor`),
            widthPicker(`${path}.lineWidth`),
          )
        }),
        ...(i === 0
          ? [checkboxRow('tendency.showBg', `${t('chart.background')} #1`, colourPicker('tendency.lineColor'))]
          : []),
      ]),
      checkboxRow('showPriceLabel', t('chart.priceLabel')),
    ),
  ]
}
