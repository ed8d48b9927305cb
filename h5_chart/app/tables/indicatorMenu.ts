/** The indicators that the page supports, and the groups of the indicator picker. */
import { webChart_ToolType } from '../../webchart/engine'
import { t } from '../locales/translator'

/**
 * The engine's own table is the source of both the indicator names and their codes, so neither is
 * repeated here.
 */
type EngineTypes = typeof webChart_ToolType
/**
 * The compile-time counterpart of the regular expression in `IndexType`. The two must exclude the
 * same prefixes, because the cast there hides a difference between them.
 */
type SupportedIndicator = Exclude<
  Extract<keyof EngineTypes, `INDEX_${string}`>,
  `INDEX_ORV_${string}` | `INDEX_TESSEL_${string}`
>

/**
 * Keeps names that begin with `INDEX_` unless `ORV_` or `TESSEL_` follows directly:
 * `INDEX_TREND_MA` passes, `RAY` doesn't. A new engine indicator that matches appears here by
 * itself, but must be added to `indicatorMenu` by hand.
 */
export const IndexType = Object.fromEntries(
  Object.entries(webChart_ToolType).filter(([name]) => /^INDEX_(?!ORV_|TESSEL_)/.test(name)),
) as Pick<EngineTypes, SupportedIndicator>

const I = IndexType

/**
 * Describes both the stored groups and the translated ones. `indicatorMenuGroups` copies only the
 * group objects, so both share the same `list` arrays, which is why these are readonly.
 */
interface IndicatorMenuGroup {
  /**
   * Identifies the group independently of the language, since translation replaces only `label`.
   */
  readonly name: string
  /** A text key in `indicatorMenu`, the translated text in the result of `indicatorMenuGroups`. */
  readonly label: string
  /**
   * Type codes from `IndexType`. A code doesn't determine its group: `INDEX_PROFILES_DELTA`,
   * `INDEX_PROFILES_CVD` and `INDEX_PROFILES_VWAP` are in both 'turnover' and 'profiles'.
   */
  readonly list: readonly number[]
}

/** The groups of the indicator picker. Some indicators are in two groups. */
const indicatorMenu: readonly IndicatorMenuGroup[] = [
  {
    name: 'trend',
    label: 'chart.Trendindicators',
    list: [
      I.INDEX_TREND_ADX,
      I.INDEX_TREND_ADX_WILDER,
      I.INDEX_TREND_AMA,
      I.INDEX_TREND_BOLLINGER,
      I.INDEX_TREND_DEMA,
      I.INDEX_TREND_ENVELOPES,
      I.INDEX_TREND_FRAMA,
      I.INDEX_TREND_IKH,
      I.INDEX_TREND_MA,
      I.INDEX_TREND_SAR,
      I.INDEX_TREND_STDDEV,
      I.INDEX_TREND_TEMA,
      I.INDEX_TREND_TWAP,
      I.INDEX_TREND_VIDYA,
      I.INDEX_TREND_EMA,
      I.INDEX_TREND_SMMA,
      I.INDEX_TREND_LWMA,
    ],
  },
  {
    name: 'shock',
    label: 'chart.Oscillators',
    list: [
      I.INDEX_SHOCK_ATR,
      I.INDEX_SHOCK_BEARS,
      I.INDEX_SHOCK_BULLS,
      I.INDEX_SHOCK_CCI,
      I.INDEX_SHOCK_CHO,
      I.INDEX_SHOCK_DEM,
      I.INDEX_SHOCK_FORCE,
      I.INDEX_SHOCK_MACD,
      I.INDEX_SHOCK_MOMENTUM,
      I.INDEX_SHOCK_OSMA,
      I.INDEX_SHOCK_RSI,
      I.INDEX_SHOCK_RVI,
      I.INDEX_SHOCK_STOCH,
      I.INDEX_SHOCK_TRIX,
      I.INDEX_SHOCK_WPR,
    ],
  },
  {
    name: 'turnover',
    label: 'chart.VolumeIndicators',
    list: [
      I.INDEX_TURNOVER_AD,
      I.INDEX_TURNOVER_MFI,
      I.INDEX_TURNOVER_OBV,
      I.INDEX_TURNOVER_VOLUMES,
      I.INDEX_PROFILES_DELTA,
      I.INDEX_PROFILES_CVD,
      I.INDEX_PROFILES_VWAP,
    ],
  },
  {
    name: 'williams',
    label: 'chart.WilliamIndicators',
    list: [
      I.INDEX_WILLIAMS_AC,
      I.INDEX_WILLIAMS_ALLIGATOR,
      I.INDEX_WILLIAMS_AO,
      I.INDEX_WILLIAMS_BW_MFI,
      I.INDEX_WILLIAMS_FRACTALS,
      I.INDEX_WILLIAMS_GATOR,
    ],
  },
  {
    name: 'profiles',
    label: 'chart.OrderIndicators',
    list: [
      I.INDEX_PROFILES_TPO,
      I.INDEX_PROFILES_AAVP,
      I.INDEX_PROFILES_PVP,
      I.INDEX_PROFILES_DELTA,
      I.INDEX_PROFILES_CVD,
      I.INDEX_PROFILES_VWAP,
    ],
  },
  {
    name: 'extend',
    label: 'chart.Other',
    list: [I.INDEX_EXTEND_GMMA, I.INDEX_EXTEND_HEIKEN_ASHI, I.INDEX_EXTEND_HMA, I.INDEX_EXTEND_ZIGZAG],
  },
]

/** Returns the groups of the indicator picker, with labels in the user's language. */
export const indicatorMenuGroups = (): IndicatorMenuGroup[] =>
  indicatorMenu.map((group) => ({ ...group, label: t(group.label) }))
