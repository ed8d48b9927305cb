/** Volumes as texts beside the prices: short, in the reader's language, and as large as a row lets them be. */
import { getFontSize2, type TextStyle } from '../paint/textBox'
import { engine } from '../state/engine'

type Unit = readonly [from: number, suffix: string]

const international: readonly Unit[] = [
  [1e12, 'T'],
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
]

/** Largest first. Other languages write the international ones. */
const unitsByLanguage: Readonly<Record<string, readonly Unit[]>> = {
  id: [
    [1e12, 'Bn'],
    [1e9, 'Mlr'],
    [1e6, 'Jt'],
    [1e3, 'Rb'],
  ],
  es: [
    [1e12, 'T'],
    [1e9, 'MM'],
    [1e6, 'M'],
    [1e3, 'K'],
  ],
  ru: [
    [1e12, 'трлн'],
    [1e9, 'млрд'],
    [1e6, 'млн'],
    [1e3, 'тыс'],
  ],
  it: [
    [1e12, 'Tln'],
    [1e9, 'Mld'],
    [1e6, 'M'],
    [1e3, 'K'],
  ],
  fr: [
    [1e12, 'Bn'],
    [1e9, 'Md'],
    [1e6, 'M'],
    [1e3, 'K'],
  ],
  cn: [
    [1e12, '万亿'],
    [1e8, '亿'],
    [1e4, '万'],
  ],
  tw: [
    [1e12, '萬億'],
    [1e8, '億'],
    [1e4, '萬'],
  ],
  th: [
    [1e12, 'ล้านล้าน'],
    [1e9, 'พันล้าน'],
    [1e8, 'ร้อยล้าน'],
    [1e6, 'ล้าน'],
    [1e4, 'หมื่น'],
    [1e3, 'พัน'],
  ],
}

/** From this volume on a profile writes all of its volumes short. */
export const largeVolume = 1000

/** "1.23M". A profile without any large volume writes plain numbers. */
export function transFormNum(num: number, isLarge: boolean, { digits = 2, bigDigits = 2 } = {}): string {
  if (!isLarge) return String(num)
  if (num < largeVolume) return num.toFixed(digits)
  const units = unitsByLanguage[engine.webchart_current_lang] ?? international
  const unit = units.find(([from]) => num >= from)
  return unit ? (num / unit[0]).toFixed(bigDigits) + unit[1] : String(num)
}

/** In px. */
export const largestFont = 79

/** Asking a canvas for the size of a text takes long, and a profile writes the same ones in every frame. */
const sizes = new Map<string, ReturnType<typeof getFontSize2>>()
/** Live volumes never stop bringing new texts. */
const maxTexts = 5000
document.fonts.addEventListener('loadingdone', () => sizes.clear())

/** The size of a label with its padding. */
export function labelBox(text: string, { fontSize, lineSpace, paddingSize }: TextStyle) {
  const key = [fontSize, lineSpace, paddingSize, text].join()
  const known = sizes.get(key)
  if (known) return known
  if (sizes.size >= maxTexts) sizes.clear()
  const size = getFontSize2(text, { fontSize, lineSpace, paddingSize })
  sizes.set(key, size)
  return size
}

interface FontLimits extends Pick<TextStyle, 'paddingSize'> {
  readonly minFontSize?: number
  readonly maxFontSize?: number
}

/** The largest whole font size at which a text fits into a box; one less than the smallest when none does. */
export function getFontSize(
  width: number,
  height: number,
  { paddingSize = 0, minFontSize = 12, maxFontSize = largestFont }: FontLimits,
  value: string,
): number {
  let [fits, tooLarge] = [minFontSize - 1, maxFontSize + 1]
  // Of texts that share a size most fit at that of those before them: it is tried first.
  for (let fontSize = maxFontSize; tooLarge - fits > 1; fontSize = (fits + tooLarge) >> 1) {
    const box = labelBox(value, { fontSize, lineSpace: Math.round(0.4 * fontSize), paddingSize })
    if (box.clientWidth > width || box.clientHeight > height) tooLarge = fontSize
    else fits = fontSize
  }
  return fits
}
