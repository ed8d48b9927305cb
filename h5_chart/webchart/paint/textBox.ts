/**
 * Blocks of text on the canvas: their lines, their size, and the painting. Every drawing that holds a text sizes its box by
 * this, and so does the field in which the text is written, so that both lie exactly on each other.
 */
import { engine } from '../state/engine'
import { setContext } from './lineStyle'
import { isWrittenFromRight } from './text'

type Context = CanvasRenderingContext2D

/** How a text looks, as drawings store it. Sizes in px. */
export interface TextStyle {
  fontSize?: number
  lineSpace?: number
  Bold?: boolean
  Italic?: boolean
  Underline?: boolean
  /** All round, or [sideways, up and down]. */
  paddingSize?: number | readonly number[]
  textColor?: string
  /** Of the whole box. "auto" leaves it to the text. */
  width?: number | 'auto'
  /** A text that would be wider goes on in the next line. */
  maxWidth?: number | 'auto'
  showBorder?: boolean
  lineWidth?: number | null
}

interface Line {
  readonly text: string
  readonly width: number
  /** An Arabic paragraph begins at the right. */
  readonly isFromRight: boolean
}

interface TextBlock {
  readonly lines: readonly Line[]
  /** Without the padding. */
  readonly width: number
  readonly height: number
}

/** Room for the caret behind the last letter. */
const caretRoom = 2

export function getPaddingSize(padding: number | readonly number[] = 0) {
  const [x, y] = [padding, padding].flat()
  const css = typeof padding === 'object' ? `${y}px ${x}px` : `${x}px`
  return { paddingX: Math.trunc(x), paddingY: Math.trunc(y), css }
}

const fontOf = ({ fontSize = 12, Bold, Italic }: TextStyle): string =>
  `${Italic ? 'italic' : 'normal'} ${Bold ? 'bold' : 400} ${fontSize}px Arial, sans-serif`

/** A saved chart may hold them as texts. */
export function lineSizes({ fontSize = 12, lineSpace = 0 }: TextStyle) {
  const [size, space] = [Number(fontSize), Number(lineSpace)]
  return { fontSize: size, lineSpace: space, lineHeight: size + space }
}

const measuring = document.createElement('canvas').getContext('2d')
const blocks = new Map<string, TextBlock>()
/** What is typed brings a new text with every letter. */
const maxBlocks = 1000
document.fonts.addEventListener('loadingdone', () => blocks.clear())

/** The lines of a text. They are found once: a chart paints the same texts in every frame. */
export function textBlock(text: string, style: TextStyle): TextBlock {
  const { paddingX } = getPaddingSize(style.paddingSize)
  const font = fontOf(style)
  const { lineHeight } = lineSizes(style)
  const [fixedWidth, limit = fixedWidth] = [style.width, style.maxWidth].map((outer) => {
    const width = Number(outer) - 2 * paddingX
    return width > 0 ? width : undefined
  })
  const key = [font, limit, fixedWidth, lineHeight, text].join()
  const known = blocks.get(key)
  if (known) return known

  const measure = (part: string): number => {
    if (measuring) setContext(measuring, { font })
    return measuring?.measureText(part).width ?? 0
  }
  const lines = text.split('\n').flatMap((paragraph) => {
    const isFromRight = isWrittenFromRight(paragraph)
    const parts = limit ? wrap(paragraph, limit, measure) : [paragraph]
    return parts.map((part) => ({ text: part, width: measure(part), isFromRight }))
  })
  const widest = Math.ceil(Math.max(...lines.map(({ width }) => width))) + caretRoom
  const width = fixedWidth ?? Math.min(widest, limit ?? widest)
  const block = { lines, width, height: lines.length * lineHeight }
  if (blocks.size >= maxBlocks) blocks.clear()
  blocks.set(key, block)
  return block
}

/** Breaks a paragraph between words, and a word that is longer than a line. Spaces at the ends of a line need no room. */
export function wrap(paragraph: string, limit: number, measure: (part: string) => number): string[] {
  if (measure(paragraph) <= limit) return [paragraph]
  const letters = lettersOf(paragraph)
  const lines: string[] = []
  let isTorn = false
  for (let start = 0, end = 0; start < letters.length; start = end) {
    const lineTo = (to: number) => (isTorn ? joiner : '') + letters.slice(start, to).join('')
    end = start + 1
    // In ever smaller steps: to measure after every letter would be felt in a long text.
    for (let step = 32; step >= 1; step /= 2) {
      while (end + step <= letters.length && measure(lineTo(end + step).trim()) <= limit) end += step
    }
    end = wordStart(letters, start, end) ?? end
    const line = lineTo(end)
    isTorn = joinsNext.test(line) && joinsPrevious.test(letters[end] ?? '')
    lines.push(isTorn ? line + joiner : line)
  }
  return lines
}

/** Signs that are no part of a longer word: ideographs, Korean syllables and pictures. */
const standsAlone =
  /\p{Script=Han}|\p{Script=Hiragana}|\p{Script=Katakana}|\p{Script=Hangul}|\p{Extended_Pictographic}/u

/** The last place up to `end` where a new line may begin, by the rules of the field in which the text is written. */
function wordStart(letters: readonly string[], start: number, end: number): number | undefined {
  for (let at = end; at > start; at--) {
    const [before, after = ' '] = [letters[at - 1], letters[at]]
    if (/[\s-]/.test(before) || after === ' ') return at
    if (!/^\p{P}/u.test(after) && (standsAlone.test(before + after) || /[，。、！？；：]/.test(before))) return at
  }
  return undefined
}

/** An Arabic word that is torn apart keeps the forms of its letters. */
const joiner = '\u200d'
const joinsNext = /[\u0626\u0628\u062a-\u062e\u0633-\u063f\u0641-\u0647\u064a]$/
const joinsPrevious = /^[\u0622-\u064a]/

const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter() : undefined

/** What a reader takes for one letter: an emoji may be made of several. */
const lettersOf = (text: string): string[] =>
  segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : Array.from(text)

/** The size of the box around a text. */
export function getTextareaSize(text: string, style: TextStyle = {}): { clientWidth: number; clientHeight: number } {
  const { paddingX, paddingY } = getPaddingSize(style.paddingSize)
  const { width, height } = textBlock(text, style)
  const border = style.showBorder ? 2 * (style.lineWidth ?? 1) : 0
  return { clientWidth: width + 2 * paddingX + border, clientHeight: height + 2 * paddingY }
}

/** Writes a text into the box whose corner is at `x`, `y`. */
export function canvasFillText(
  ctx: Context,
  x: number,
  y: number,
  text: string | number,
  style: TextStyle,
  color = style.textColor,
): void {
  const { Underline, textColor = '' } = style
  const { fontSize, lineSpace, lineHeight } = lineSizes(style)
  const { paddingX, paddingY } = getPaddingSize(style.paddingSize)
  const { lines, width } = textBlock(String(text), style)
  const left = x + paddingX
  const { direction } = ctx
  setContext(ctx, { font: fontOf(style), fillStyle: color ?? '', textBaseline: 'bottom' })
  lines.forEach((line, k) => {
    const bottom = y + paddingY + lineSpace / 2 + k * lineHeight + fontSize
    ctx.direction = line.isFromRight ? 'rtl' : 'ltr'
    setContext(ctx, { textAlign: line.isFromRight ? 'right' : 'left' })
    ctx.fillText(line.text.trim(), line.isFromRight ? left + width : left, bottom)
    if (!Underline) return
    const start = line.isFromRight ? left + width - line.width : left
    setContext(ctx, { strokeStyle: textColor, lineWidth: 1 })
    ctx.beginPath()
    ctx.moveTo(start, bottom)
    ctx.lineTo(start + line.width, bottom)
    ctx.stroke()
  })
  ctx.direction = direction
}

/** The size of one line of figures in the chart's own font, which the display canvas then has. */
export function getFontSize2(text: string, { fontSize, lineSpace = 0, paddingSize }: TextStyle = {}) {
  const ctx = engine._displayCtx
  if (!ctx) return { actualBoundingBoxAscent: 0, clientWidth: 0, clientHeight: 0 }
  setContext(ctx, { font: `${Math.trunc(fontSize || 12)}px HarmonyOSRegular` })
  const { width, actualBoundingBoxAscent, actualBoundingBoxDescent } = ctx.measureText(text)
  const clientHeight =
    actualBoundingBoxAscent + actualBoundingBoxDescent + 2 * getPaddingSize(paddingSize).paddingY + lineSpace
  return { actualBoundingBoxAscent, clientWidth: width, clientHeight }
}
