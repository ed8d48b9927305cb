/** Formats volumes in the user's language, such as "1.23M", and finds the font size at which they fit into a row. */
import { getFontSize2, type TextStyle } from '../paint/textBox'
import { engine } from '../state/engine'

/** Sizes of units by their suffix, largest first. */
type Units = Readonly<Record<string, number>>

const internationalUnits: Units = { T: 1e12, B: 1e9, M: 1e6, K: 1e3 }

/** Units by language. All other languages use `internationalUnits`. */
const unitsByLanguage: Readonly<Record<string, Units>> = {
  id: { Bn: 1e12, Mlr: 1e9, Jt: 1e6, Rb: 1e3 },
  es: { T: 1e12, MM: 1e9, M: 1e6, K: 1e3 },
  ru: { трлн: 1e12, млрд: 1e9, млн: 1e6, тыс: 1e3 },
  it: { Tln: 1e12, Mld: 1e9, M: 1e6, K: 1e3 },
  fr: { Bn: 1e12, Md: 1e9, M: 1e6, K: 1e3 },
  cn: { 万亿: 1e12, 亿: 1e8, 万: 1e4 },
  tw: { 萬億: 1e12, 億: 1e8, 萬: 1e4 },
  th: { ล้านล้าน: 1e12, พันล้าน: 1e9, ร้อยล้าน: 1e8, ล้าน: 1e6, หมื่น: 1e4, พัน: 1e3 },
}

/** Returns a large number with its unit, such as "1.50M", or undefined if it is smaller than all units. */
export function abbreviateNumber(num: number, digits = 2, units = internationalUnits): string | undefined {
  for (const suffix in units) if (num >= units[suffix]) return (num / units[suffix]).toFixed(digits) + suffix
  return undefined
}

/** If a profile has a volume of at least this size, its large volumes are abbreviated, and its small ones rounded. */
export const largeVolume = 1000

/**
 * Formats a volume, such as "1.23M". Without `mayAbbreviate`, returns the plain number. `digits` is the number of
 * decimals below 1000, `bigDigits` that of abbreviated volumes.
 */
export function transFormNum(num: number, mayAbbreviate: boolean, { digits = 2, bigDigits = 2 } = {}): string {
  if (!mayAbbreviate) return String(num)
  if (num < largeVolume) return num.toFixed(digits)
  return abbreviateNumber(num, bigDigits, unitsByLanguage[engine.webchart_current_lang]) ?? String(num)
}

/** Maximum font size of a label in px. */
export const largestFontSize = 79

/**
 * Text sizes by text and style. They are cached, because measuring a text is slow, and a profile paints the same texts
 * in every frame.
 */
const cachedSizes = new Map<string, ReturnType<typeof getFontSize2>>()
/** Maximum number of cached sizes. The cache is then cleared, because live volumes keep adding new texts. */
const maxCachedSizes = 5000
document.fonts.addEventListener('loadingdone', () => cachedSizes.clear())

/** Returns the size of a label. The height includes the padding, the width doesn't. */
export function labelSize(text: string, { fontSize, lineSpace, paddingSize }: TextStyle) {
  const key = [fontSize, lineSpace, paddingSize, text].join()
  const cached = cachedSizes.get(key)
  if (cached) return cached
  if (cachedSizes.size >= maxCachedSizes) cachedSizes.clear()
  const size = getFontSize2(text, { fontSize, lineSpace, paddingSize })
  cachedSizes.set(key, size)
  return size
}

interface FontLimits extends Pick<TextStyle, 'paddingSize'> {
  readonly minFontSize?: number
  readonly maxFontSize?: number
}

/**
 * Returns the largest whole font size at which a text fits into a box, or `minFontSize` - 1 if it doesn't fit at any
 * size.
 */
export function getFontSize(
  width: number,
  height: number,
  { paddingSize = 0, minFontSize = 12, maxFontSize = largestFontSize }: FontLimits,
  text: string,
): number {
  // A binary search between these two sizes.
  let fittingSize = minFontSize - 1
  let tooLargeSize = maxFontSize + 1
  // Most texts fit at the maximum size, so it is tried first.
  let fontSize = maxFontSize
  while (tooLargeSize - fittingSize > 1) {
    const box = labelSize(text, { fontSize, lineSpace: Math.round(0.4 * fontSize), paddingSize })
    if (box.clientWidth > width || box.clientHeight > height) tooLargeSize = fontSize
    else fittingSize = fontSize
    fontSize = Math.floor((fittingSize + tooLargeSize) / 2)
  }
  return fittingSize
}
