/** Default settings of the trend indicators. */
import { webChart_LineType } from '../enumerations'
import { applyToEnum } from '../priceSource'
import { primaryColor } from '../primaryColor'
import { webChart_ToolType as T } from '../toolTypes'
import {
  applyTo,
  calMode,
  colour,
  deviationInput,
  digitsType,
  factorInput,
  type IndexOptionEntry,
  type IndexRows,
  lengthInput,
  line,
  PeriodList,
  periodInput,
  select,
  shiftInput,
} from './shared'

/**
 * Builds the rows of the trend indicators, keyed by tool type number. `trendIndicators` writes
 * most rows out and leaves the repetitive ones to `movingAverage` and `periodAverage`, which in
 * turn use the input and style helpers from `shared`. Defaults of input fields are text here,
 * whereas the values of selects are numbers. Text keeps a default such as '2.0' as written, but
 * has to be converted before calculating, since '14' + 1 gives '141' in JavaScript. Each call
 * creates new rows, so changing one result leaves later ones intact.
 */
type Names = Pick<IndexOptionEntry, 'label' | 'aliasName'>

/** Creates the settings of a moving average. `mode` is a value of `CalModeList`. */
const movingAverage = (names: Names, mode: number): IndexOptionEntry => ({
  key: 'ma',
  name: 'MA',
  ...names,
  introKey: 'maIntro',
  digitsType: digitsType.ADD_ONE,
  option: [periodInput('10'), shiftInput(), calMode(mode), applyTo(applyToEnum.close)],
  styleList: [line('line', 'Line:', '#2864ff')],
  horizontals: null,
})

/** Creates the settings of an average that has only a period, a shift and a price as its parameters. */
function periodAverage(
  key: string,
  name: string,
  label: string,
  introKey: string,
  lineColor: string,
): IndexOptionEntry {
  // There is no `calMode` here, which is the difference from the parameters of `movingAverage`.
  // The period must be a whole number from 1, and `shiftInput` without an argument starts at '0',
  // so the line is not displaced. `ADD_ONE` shows one decimal more than the symbol's price: with
  // prices of five decimals, the average has six. DEMA, FRAMA and TEMA are made this way and
  // differ only in their names and the line colour. `horizontals: null` keeps users from adding
  // levels in the common settings panel.
  const option = [periodInput('14'), shiftInput(), applyTo(applyToEnum.close)]
  const styleList = [line('line', 'Line:', lineColor)]
  return { key, name, label, introKey, digitsType: digitsType.ADD_ONE, option, styleList, horizontals: null }
}

/** Creates the styles of the two lines beside an ADX. */
const directionLines = () => [
  line('addDl', '+Dl:', '#00ff00', webChart_LineType.DASHED),
  line('minusDl', '-Dl:', '#0000ff', webChart_LineType.DASHED),
]

/**
 * MA, EMA, SMMA and LWMA share the key 'ma' and the name 'MA'; only the number, the label, the
 * alias and the default `calMode` (1 to 4) tell them apart. The empty `horizontals` of both ADX
 * rows is deliberate: unlike null, it lets users add levels. SAR is built with `colour`, so it has
 * a width but no line style. In TWAP, `period` is a select whose value 2 means a day in
 * `PeriodList`, not a number of bars, and its language keys are added after the spread because
 * `applyTo` and `shiftInput` don't set them.
 */
export const trendIndicators = (): IndexRows => ({
  [T.INDEX_TREND_ADX]: {
    key: 'adx',
    name: 'ADX',
    label: 'TrendindicatorsADX',
    introKey: 'adxIntro',
    digitsType: digitsType.FIXED_TWO,
    option: [periodInput('14')],
    styleList: [line('adx', 'ADX:', '#ff0000'), ...directionLines()],
    horizontals: [],
  },
  [T.INDEX_TREND_ADX_WILDER]: {
    key: 'wilder',
    name: 'ADX Wilder',
    label: 'TrendindicatorsADXWilder',
    introKey: 'adxWilderIntro',
    digitsType: digitsType.FIXED_TWO,
    option: [periodInput('14')],
    styleList: [line('adxWilder', 'ADX Wilder:', '#ff0000'), ...directionLines()],
    horizontals: [],
  },
  [T.INDEX_TREND_AMA]: {
    key: 'ama',
    name: 'AMA',
    label: 'TrendindicatorsAMA',
    introKey: 'amaIntro',
    digitsType: digitsType.ADD_ONE,
    option: [
      periodInput('9'),
      lengthInput('fastEma', 'Fast EMA:', '2'),
      lengthInput('slowEma', 'Slow EMA:', '30'),
      shiftInput(),
      calMode(1),
      applyTo(applyToEnum.close),
    ],
    styleList: [line('line', 'Line:', '#ff0000')],
    horizontals: null,
  },
  [T.INDEX_TREND_BOLLINGER]: {
    key: 'bollinger',
    name: 'Bollinger',
    label: 'TrendindicatorsBollinger',
    introKey: 'bollingerIntro',
    digitsType: digitsType.ADD_ONE,
    option: [periodInput('20'), shiftInput(), deviationInput('2.0'), applyTo(applyToEnum.close)],
    styleList: [
      line('upper', 'Upper:', '#f44336'),
      line('middle', 'Middle:', '#2864ff'),
      line('lower', 'Lower:', '#009688'),
    ],
    horizontals: null,
  },
  [T.INDEX_TREND_DEMA]: periodAverage('dema', 'DEMA', 'TrendindicatorsDEMA', 'demaIntro', '#43A147'),
  [T.INDEX_TREND_ENVELOPES]: {
    key: 'envelopes',
    name: 'Envelopes',
    label: 'TrendindicatorsEnvelopes',
    introKey: 'envelopesIntro',
    digitsType: digitsType.ADD_ONE,
    option: [periodInput('14'), shiftInput(), deviationInput('0.1'), calMode(1), applyTo(applyToEnum.close)],
    styleList: [line('upperBand', 'Upper Band:', '#ff6d01'), line('lowerBand', 'Lower Band:', '#26a69a')],
    horizontals: null,
  },
  [T.INDEX_TREND_FRAMA]: periodAverage('frama', 'FRAMA', 'TrendindicatorsFRAMA', 'framaIntro', '#ff0000'),
  [T.INDEX_TREND_IKH]: {
    key: 'ikh',
    name: 'IKH',
    label: 'TrendindicatorsIKH',
    introKey: 'ikhIntro',
    digitsType: digitsType.ADD_ONE,
    option: [
      lengthInput('tenkanSen', 'TenKan-Sen:', '9'),
      lengthInput('kijunSen', 'Kijun-Sen:', '26'),
      lengthInput('senkouSpanB', 'Senkou Span B:', '52'),
    ],
    styleList: [
      line('chikouSpan', 'Chikou Span:', '#4CAF50'),
      line('tenkanSen', 'TenKan-sen:', '#EF5350'),
      line('kijunSen', 'Kijun-sen:', '#3279F5'),
      line('senkouSpanA', 'Senkou Span A:', '#00BCD4'),
      line('senkouSpanB', 'Senkou Span B:', '#EC407A'),
    ],
    horizontals: null,
  },
  [T.INDEX_TREND_MA]: movingAverage({ label: 'TrendindicatorsMA' }, 1),
  [T.INDEX_TREND_SAR]: {
    key: 'sar',
    name: 'SAR',
    label: 'TrendindicatorsSAR',
    introKey: 'sarIntro',
    option: [factorInput('step', 'Step:', '0.02'), factorInput('maximum', 'Maximum:', '0.2')],
    styleList: [{ ...colour('line', 'Line:', primaryColor), lineWidth: 1 }],
    horizontals: null,
  },
  [T.INDEX_TREND_STDDEV]: {
    key: 'stddev',
    name: 'StdDev',
    label: 'TrendindicatorsStdDev',
    introKey: 'stdDevIntro',
    digitsType: digitsType.ADD_ONE,
    option: [periodInput('20'), shiftInput(), calMode(1), applyTo(applyToEnum.close)],
    styleList: [line('line', 'Line:', '#0000FEa6')],
    horizontals: null,
  },
  [T.INDEX_TREND_TEMA]: periodAverage('tema', 'TEMA', 'TrendindicatorsTEMA', 'temaIntro', primaryColor),
  [T.INDEX_TREND_VIDYA]: {
    key: 'vidya',
    name: 'VIDYA',
    label: 'TrendindicatorsVIDYA',
    introKey: 'vidyaIntro',
    digitsType: digitsType.ADD_ONE,
    option: [
      lengthInput('periodCmo', 'Period CMO:', '9'),
      lengthInput('periodEma', 'Period EMA:', '12'),
      shiftInput(),
      applyTo(applyToEnum.close),
    ],
    styleList: [line('line', 'Line:', '#ff0000')],
    horizontals: null,
  },
  [T.INDEX_TREND_EMA]: movingAverage({ aliasName: 'EMA', label: 'TrendindicatorsEMA' }, 2),
  [T.INDEX_TREND_SMMA]: movingAverage({ aliasName: 'SMMA', label: 'TrendindicatorsSMMA' }, 3),
  [T.INDEX_TREND_LWMA]: movingAverage({ aliasName: 'LWMA', label: 'TrendindicatorsLWMA' }, 4),
  [T.INDEX_TREND_TWAP]: {
    key: 'Time Weighted Average Price',
    name: 'TWAP',
    label: 'TrendindicatorsTWAP',
    introKey: 'twapIntro',
    digitsType: digitsType.ORIGIN,
    option: [
      select('period', 'Period:', 2, PeriodList, 'chart.anchor_period'),
      { ...applyTo(applyToEnum.ohlc), labelLangKey: 'chart.base_price' },
      { ...shiftInput(), labelLangKey: 'chart.deviation' },
    ],
    styleList: [line('line', 'Line:', '#01E0AF')],
    horizontals: null,
  },
})
