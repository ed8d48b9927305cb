/**
 * Breaks texts into lines, measures them and paints them. Used by all drawings with a text, and by the input field for
 * this text, so that the field lies exactly on the painted text.
 */
import { engine } from '../state/engine'
import { setContext } from './lineStyle'
import { strokeLine } from './paths'
import { isRtlText } from './text'

/** The style of a text, as drawings store it. Sizes are in px. */
export interface TextStyle {
  fontSize?: number
  lineSpace?: number
  Bold?: boolean
  Italic?: boolean
  Underline?: boolean
  /** The padding on all sides, or the horizontal and the vertical padding. */
  paddingSize?: number | readonly number[]
  textColor?: string
  /** The width of the box without its border. "auto" fits the box to its text. */
  width?: number | 'auto'
  /** The maximum width of the box without its border. Longer lines are wrapped. */
  maxWidth?: number | 'auto'
  showBorder?: boolean
  lineWidth?: number | null
}

interface Line {
  readonly text: string
  readonly width: number
  readonly isRtl: boolean
}

/** The lines of a text and their size, without the padding of the box. */
interface TextBlock {
  readonly lines: readonly Line[]
  readonly width: number
  readonly height: number
}

/** Space in px for the caret after the last letter. */
const caretWidth = 2

/** Returns the horizontal and the vertical padding, as numbers and as a CSS value. */
export function getPaddingSize(padding: number | readonly number[] = 0) {
  // `padding` can also be null in a damaged drawing.
  const [horizontal, vertical = horizontal] = [padding].flat()
  const css = typeof padding === 'object' ? `${vertical}px ${horizontal}px` : `${horizontal}px`
  return { paddingX: Math.trunc(horizontal), paddingY: Math.trunc(vertical), css }
}

const fontOf = ({ fontSize = 12, Bold, Italic }: TextStyle): string =>
  `${Italic ? 'italic' : 'normal'} ${Bold ? 'bold' : 400} ${fontSize}px Arial, sans-serif`

/** Returns the sizes as numbers. A saved chart may contain them as strings. */
export function lineSizes({ fontSize = 12, lineSpace = 0 }: TextStyle) {
  const size = Number(fontSize)
  const space = Number(lineSpace)
  return { fontSize: size, lineSpace: space, lineHeight: size + space }
}

const measureCtx = document.createElement('canvas').getContext('2d')
/** Results of `layOutText`. They are cached because a chart paints the same texts in every frame. */
const blocks = new Map<string, TextBlock>()
/** The cache is cleared at this size, as every typed letter adds a new text. */
const maxBlocks = 1000
document.fonts.addEventListener('loadingdone', () => blocks.clear())

/** Breaks a text into lines and measures them. */
export function layOutText(text: string, style: TextStyle): TextBlock {
  const font = fontOf(style)
  const { lineHeight } = lineSizes(style)
  const fixedWidth = innerWidth(style, style.width)
  const maxWidth = innerWidth(style, style.maxWidth)
  const key = [font, maxWidth, fixedWidth, lineHeight, text].join()
  const cachedBlock = blocks.get(key)
  if (cachedBlock) return cachedBlock

  // Lines break at the maximum width, even if the box has a fixed width as well.
  const breakWidth = maxWidth ?? fixedWidth
  const lines = breakIntoLines(text, font, breakWidth)
  const longestWidth = Math.max(...lines.map((line) => line.width))
  // The caret may not widen a text beyond its maximum width.
  const fittedWidth = Math.min(Math.ceil(longestWidth) + caretWidth, maxWidth ?? Number.POSITIVE_INFINITY)
  const block = { lines, width: fixedWidth ?? fittedWidth, height: lines.length * lineHeight }
  if (blocks.size >= maxBlocks) blocks.clear()
  blocks.set(key, block)
  return block
}

/** Returns the width of a box without its padding, or undefined if the width isn't limited. */
function innerWidth({ paddingSize }: TextStyle, boxWidth: number | 'auto' | undefined): number | undefined {
  // NaN for "auto" or a missing width. A box that is narrower than its padding doesn't limit the width either.
  const width = Number(boxWidth) - 2 * getPaddingSize(paddingSize).paddingX
  return width > 0 ? width : undefined
}

function breakIntoLines(text: string, font: string, maxLineWidth: number | undefined): Line[] {
  if (measureCtx) setContext(measureCtx, { font })
  const measureWidth = (part: string) => measureCtx?.measureText(part).width ?? 0
  return text.split('\n').flatMap((paragraph) => {
    const isRtl = isRtlText(paragraph)
    const parts = maxLineWidth ? wrapParagraph(paragraph, maxLineWidth, measureWidth) : [paragraph]
    return parts.map((part) => ({ text: part, width: measureWidth(part), isRtl }))
  })
}

/**
 * Breaks a paragraph into lines, between words if possible. A word that is longer than a line is broken as well. Spaces
 * at the ends of a line don't count for its width.
 */
export function wrapParagraph(paragraph: string, maxLineWidth: number, measure: (part: string) => number): string[] {
  if (measure(paragraph) <= maxLineWidth) return [paragraph]
  const letters = splitLetters(paragraph)
  const lines: string[] = []
  let start = 0
  while (start < letters.length) {
    const end = findLineEnd(letters, start, (line) => measure(line.trim()) <= maxLineWidth)
    lines.push(lineBetween(letters, start, end) + joinerAt(letters, end))
    start = end
  }
  return lines
}

/**
 * Returns the end of the line that begins at `start` and has at least one letter. Searches in smaller and smaller
 * steps, because measuring after every letter would be slow for a long text.
 */
function findLineEnd(letters: readonly string[], start: number, fits: (line: string) => boolean): number {
  let maxEnd = start + 1
  for (let step = 32; step >= 1; step /= 2) {
    while (maxEnd + step <= letters.length && fits(lineBetween(letters, start, maxEnd + step))) maxEnd += step
  }
  return findLastLineBreak(letters, start, maxEnd) ?? maxEnd
}

const lineBetween = (letters: readonly string[], start: number, end: number): string =>
  joinerAt(letters, start) + letters.slice(start, end).join('')

/**
 * Returns what both lines need at a line break. Within an Arabic word, this is a joiner, so that the letters keep their
 * joined forms.
 */
function joinerAt(letters: readonly string[], index: number): string {
  // There is no letter before the first line, and none after the last one.
  const letterBefore = letters[index - 1] ?? ''
  const letterAfter = letters[index] ?? ''
  const isInArabicWord = endsWithJoiningLetter.test(letterBefore) && beginsWithJoiningLetter.test(letterAfter)
  return isInArabicWord ? zeroWidthJoiner : ''
}

/** Characters next to which a line can break: ideographs, Korean syllables and emoji. */
const breakableCharacter =
  /\p{Script=Han}|\p{Script=Hiragana}|\p{Script=Katakana}|\p{Script=Hangul}|\p{Extended_Pictographic}/u

/** Returns the last index up to `end` where a line can break, by the same rules as in the input field for the text. */
function findLastLineBreak(letters: readonly string[], start: number, end: number): number | undefined {
  // The text ends here.
  if (end === letters.length) return end
  for (let index = end; index > start; index--) {
    if (canBreakBetween(letters[index - 1], letters[index])) return index
  }
  return undefined
}

function canBreakBetween(letterBefore: string, letterAfter: string): boolean {
  if (/[\s-]/.test(letterBefore) || letterAfter === ' ') return true
  const beginsWithPunctuation = /^\p{P}/u.test(letterAfter)
  if (beginsWithPunctuation) return false
  if (/[，。、！？；：]/.test(letterBefore)) return true
  return breakableCharacter.test(letterBefore) || breakableCharacter.test(letterAfter)
}

const zeroWidthJoiner = '\u200d'
const endsWithJoiningLetter = /[\u0626\u0628\u062a-\u062e\u0633-\u063f\u0641-\u0647\u064a]$/
const beginsWithJoiningLetter = /^[\u0622-\u064a]/

const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter() : undefined

/** Splits a text into letters as a reader sees them. An emoji can consist of several characters. */
const splitLetters = (text: string): string[] =>
  segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : Array.from(text)

/**
 * Returns the size of the box around a text, including the padding. The width also includes the
 * border, but the height doesn't.
 */
export function getTextareaSize(text: string, style: TextStyle = {}): { clientWidth: number; clientHeight: number } {
  const { paddingX, paddingY } = getPaddingSize(style.paddingSize)
  const { width, height } = layOutText(text, style)
  const border = style.showBorder ? 2 * (style.lineWidth ?? 1) : 0
  return { clientWidth: width + 2 * paddingX + border, clientHeight: height + 2 * paddingY }
}

/** Writes a text into the box whose top left corner is at `x`, `y`. */
export function canvasFillText(
  ctx: CanvasRenderingContext2D,
  x: number,
  y: number,
  text: string | number,
  style: TextStyle,
  color = style.textColor,
): void {
  const { fontSize, lineSpace, lineHeight } = lineSizes(style)
  const { paddingX, paddingY } = getPaddingSize(style.paddingSize)
  const { lines, width } = layOutText(String(text), style)
  const left = x + paddingX
  const right = left + width
  const { direction } = ctx
  setContext(ctx, { font: fontOf(style), fillStyle: color ?? '', textBaseline: 'bottom' })
  lines.forEach((line, i) => {
    // Half of the line spacing is above each line, the other half below it.
    const bottom = y + paddingY + lineSpace / 2 + i * lineHeight + fontSize
    ctx.direction = line.isRtl ? 'rtl' : 'ltr'
    setContext(ctx, { textAlign: line.isRtl ? 'right' : 'left' })
    ctx.fillText(line.text.trim(), line.isRtl ? right : left, bottom)
    if (style.Underline) {
      const lineLeft = line.isRtl ? right - line.width : left
      // Always in the colour of the style, even if `color` is a paler one for a placeholder.
      setContext(ctx, { strokeStyle: style.textColor ?? '', lineWidth: 1 })
      strokeLine(ctx, lineLeft, bottom, lineLeft + line.width, bottom)
    }
  })
  ctx.direction = direction
}

/** Returns the size of one line of text in the chart font. Leaves this font set on the display canvas. */
export function getFontSize2(text: string, { fontSize, lineSpace = 0, paddingSize }: TextStyle = {}) {
  const ctx = engine._displayCtx
  if (!ctx) return { actualBoundingBoxAscent: 0, clientWidth: 0, clientHeight: 0 }
  setContext(ctx, { font: `${Math.trunc(fontSize || 12)}px HarmonyOSRegular` })
  const { width, actualBoundingBoxAscent, actualBoundingBoxDescent } = ctx.measureText(text)
  const clientHeight =
    actualBoundingBoxAscent + actualBoundingBoxDescent + 2 * getPaddingSize(paddingSize).paddingY + lineSpace
  return { actualBoundingBoxAscent, clientWidth: width, clientHeight }
}
