/** Style panels of shapes, patterns, waves, forecasts, ranges and marks. */
import { t } from '../../locales/translator'
import { DrawToolType as D, drawToolLabel } from '../../tables/drawTools'
import { colour, group, line, type Option, opacity, row, type StylePanel, select, ticked, width } from '../styleRows'
import { fill, fontSize } from './shared'

/** These are made of lines; the others have a border. */
const figures: readonly number[] = [D.TIME_CYCLES, D.FORM_HEAD, D.FORM_XABCD, D.FORM_SAIF, D.FORM_TRIGONOMETRY]

export const shapePolygon: StylePanel = ({ type }) => [
  group(t('chart.appearance'), line(t(figures.includes(type) ? 'chart.type_line' : 'chart.border')), fill()),
]

const degrees = ['superLoop', 'bigLoop', 'loop', 'big', 'middle', 'small', 'fine', 'micro', 'subMicro']

export const elliott: StylePanel = () => [
  group(
    t('chart.appearance'),
    line(t('chart.type_line')),
    row(
      t('chart.rank'),
      select(
        'waveType',
        degrees.map((degree, value) => ({ value, label: t(`chart.wave_${degree}`) })),
      ),
    ),
  ),
]

const forecastParts = `sourceText sourceBg sourceLine targetText targetBg targetLine
  successText successBg failedText failedBg`.split(/\s+/)

export const priceForecast: StylePanel = () => [
  group(
    t('chart.appearance'),
    line(t('chart.type_line')),
    ...forecastParts.map((part) => row(t(`chart.${part}`), colour(`${part}Color`))),
  ),
]

// These stand in English everywhere.
const barModes = ['HL Bars', 'OC Bars', 'Line - Close', 'Line - Open', 'Line - High', 'Line - Low', 'Line - HL/2']

export const barsPattern: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(t('chart.noteLineColor'), colour('lineColor')),
    row(t('chart.mode'), {
      ...select(
        'mode',
        barModes.map((label, i) => ({ value: i + 1, label })),
      ),
      // Worked out anew from the bars.
      sets: () => ({ barsInfo: [] }),
    }),
    ticked('mirror', t('chart.mirror')),
    ticked('overturn', t('chart.overturn')),
  ),
]

export const ghostFeed: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(t('chart.candles'), colour('riseSolidColor'), colour('fallSolidColor')),
    row(t('chart.border'), colour('riseFrameColor'), colour('fallFrameColor')),
    row(t('chart.wick'), colour('middleLineColor')),
    row(t('chart.alpha'), opacity('opacity')),
  ),
]

const extensions = {
  [D.DATE_RANGE]: ['Top', 'Bottom'],
  [D.PRICE_RANGE]: ['Left', 'Right'],
} as Readonly<Record<number, readonly string[] | undefined>>

export const timeAndPriceRange: StylePanel = ({ type }) => [
  group(
    t('chart.appearance'),
    row(t('chart.type_line'), colour('lineColor'), width('lineWidth')),
    ...(type === D.DATE_PRICE_RANGE
      ? [ticked('showFrame', t('chart.border'), colour('frameLineColor'), width('frameLineWidth'))]
      : []),
    fill(),
    ...(extensions[type] ?? []).map((side) => ticked(`extend${side}`, t(`chart.extend${side}`))),
    row(t('chart.tag'), colour('labelColor'), fontSize('labelFontSize')),
    ticked('showLabelBg', t('chart.labelBackground'), colour('labelFillColor')),
  ),
]

export const arrowMark: StylePanel = (drawing) => [
  group(t('chart.appearance'), row(drawToolLabel(drawing), colour('fillColor'))),
]

const calculations = (): Option[] => [
  { value: 'Standard Deviation', label: t('chart.StandardDeviation') },
  { value: 'Percentage', label: t('chart.Percentage') },
]
// The prices that an average can be made of, in the engine's own order.
const sources = ['Close', 'Open', 'High', 'Low', '(H+L)/2', '(H+L+C/3)', '(H+L+C+C/4)', '(O+H+L+C/4)']
const digits = (text: string) => text.replace(/[^\d.]/g, '')

export const anchored_vwap: StylePanel = ({ calcMode }) => {
  const unit = calcMode === 'Percentage' ? '%' : t('chart.multiple')
  const bands = [0, 1, 2]
  return [
    group(
      t('chart.bands_calculation_mode'),
      row(t('chart.bands_calculation'), select('calcMode', calculations())),
      ...bands.map((i) =>
        ticked(`bands${i}`, `${t('chart.bands_multiplier')} #${i + 1}`, {
          kind: 'text',
          path: `bands${i}Multiple`,
          clean: digits,
          unit,
        }),
      ),
      row(
        t('chart.base_price'),
        select(
          'source',
          sources.map((label, i) => ({ value: i + 1, label })),
        ),
      ),
    ),
    group(
      t('chart.style'),
      row(t('chart.VWAP'), colour('lineColor'), width('lineWidth')),
      ...bands.flatMap((i) => [
        ...['Upper', 'Lower'].map((side, k) => {
          const path = `lineList.${i}.${k}`
          const label = `${t(`chart.${side}`)} #${i + 1}`
          return ticked(`${path}.selected`, label, colour(`${path}.lineColor`), width(`${path}.lineWidth`))
        }),
        ...(i === 0 ? [ticked('tendency.showBg', `${t('chart.background')} #1`, colour('tendency.lineColor'))] : []),
      ]),
      ticked('showPriceLabel', t('chart.priceLabel')),
    ),
  ]
}
