/**
 * The colours that are written into an article, made readable in both themes. Word processors put black on white into every
 * paragraph: on the page itself what has no hue gives way to the theme, and a coloured word becomes lighter or darker only
 * where it couldn't be read. On a coloured ground, such as a marked word or a table's head, all colours are the article's own.
 */

type Colour = readonly [red: number, green: number, blue: number]

const white: Colour = [255, 255, 255]
const black: Colour = [0, 0, 0]
const night: Colour = [17, 18, 20]
const themeGrounds: readonly Colour[] = [white, night]
/** How much lighter or darker than its ground a text has to be. */
const leastContrast = 3.8
/** Between the strongest and the weakest of red, green and blue. Below it a colour is a grey. */
const leastHue = 26

const canvas = document.createElement('canvas')
canvas.width = canvas.height = 1
const spot = canvas.getContext('2d')
const known = new Map<string, Colour | undefined>()
const isRelative = /^(inherit|initial|unset|revert|currentcolor)/i

/** How a colour looks on paper. Undefined for what isn't a colour by itself, such as "inherit". */
function colourOn(paper: Colour, text: string): Colour | undefined {
  if (!text) return
  const key = `${paper} ${text}`
  // Articles have thousands of coloured words, in a few colours.
  if (!known.has(key)) known.set(key, paintedOn(paper, text))
  return known.get(key)
}

function paintedOn(paper: Colour, text: string): Colour | undefined {
  const opaque = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(text)
  if (opaque) return [Number(opaque[1]), Number(opaque[2]), Number(opaque[3])]
  if (!spot || isRelative.test(text) || !CSS.supports('color', text)) return
  for (const paint of [written(paper), text]) {
    spot.fillStyle = paint
    spot.fillRect(0, 0, 1, 1)
  }
  const [red = 0, green = 0, blue = 0] = spot.getImageData(0, 0, 1, 1).data
  return [red, green, blue]
}

const hasHue = (colour: Colour) => Math.max(...colour) - Math.min(...colour) >= leastHue

function light(colour: Colour): number {
  const [red, green, blue] = colour.map((part) => {
    const share = part / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05
}
const contrast = (a: Colour, b: Colour) => Math.max(light(a), light(b)) / Math.min(light(a), light(b))
const canBeRead = (ink: Colour, grounds: readonly Colour[]) =>
  grounds.every((ground) => contrast(ink, ground) >= leastContrast)

const written = (colour: Colour) => `rgb(${colour.map(Math.round).join(', ')})`

const shades = new Map<Colour, Colour>()

/** The nearest shade of a colour that reads on light and on dark paper: the colour itself, where it does. */
function shadeForBoth(ink: Colour): Colour {
  const shade = shades.get(ink) ?? findShade(ink)
  shades.set(ink, shade)
  return shade
}

function findShade(ink: Colour): Colour {
  if (canBeRead(ink, themeGrounds)) return ink
  const end = canBeRead(ink, [white]) ? white : black
  for (let share = 0.05; share < 1; share += 0.05) {
    const shade = ink.map((part, i) => part + (end[i]! - part) * share) as unknown as Colour
    if (canBeRead(shade, themeGrounds)) return shade
  }
  return ink
}

const inkOn = (ground: Colour) => (contrast(white, ground) >= leastContrast ? white : black)

/** What the page's own rules colour, also on an article's ground. */
const ownInks = 'a, h4, blockquote'

interface Paper {
  /** Undefined where the theme's ground shows. */
  readonly ground?: Colour
  /** Undefined where the theme's colour writes. */
  readonly ink?: Colour
}

/** Old attributes may lack the "#" of a colour. */
const attributeColour = (element: Element, name: string) =>
  (element.getAttribute(name) ?? '').replace(/^[\da-f]{6}$/i, '#$&')

/** Leaves of an element's colours what can be read, and tells on what its children are written. */
function settle(element: HTMLElement, paper: Paper): Paper {
  const { style } = element
  const wantedGround = colourOn(paper.ground ?? white, style.backgroundColor || attributeColour(element, 'bgcolor'))
  const wantedInk = colourOn(white, style.color || attributeColour(element, 'color'))
  style.removeProperty('-webkit-text-fill-color')
  // Nothing tells whether a text can be read on a picture.
  if (/gradient|url/.test(style.backgroundImage) && element.textContent?.trim())
    style.removeProperty('background-image')

  const ground = wantedGround && (paper.ground || hasHue(wantedGround)) ? wantedGround : undefined
  if (ground) {
    style.backgroundColor = written(ground)
    style.setProperty('--ground', written(ground))
  } else {
    style.removeProperty('background-color')
    element.removeAttribute('bgcolor')
  }
  const under = ground ?? paper.ground
  if (under) {
    const ink = [wantedInk, paper.ink].find((colour) => colour && canBeRead(colour, [under])) ?? inkOn(under)
    if (ground || wantedInk || element.matches(ownInks)) style.color = written(ink)
    return { ground: under, ink }
  }
  if (!wantedInk) return paper
  if (hasHue(wantedInk)) {
    const shade = shadeForBoth(wantedInk)
    if (shade !== wantedInk) style.color = written(shade)
    return { ink: wantedInk }
  }
  element.removeAttribute('color')
  // Inside a coloured sentence this word is none.
  style.color = paper.ink ? 'var(--FontColor_1)' : ''
  return {}
}

const shapes = 'path, line, polyline, polygon, rect, circle, ellipse, text'
const painted = ['fill', 'stroke'] as const
/** What lies in these isn't painted where it stands. */
const stencils = 'defs, clipPath, mask, marker, pattern, symbol'

/** The colour that a part of a drawing names for itself. */
const ownPaint = (part: SVGElement, name: string) => part.style.getPropertyValue(name) || part.getAttribute(name) || ''

/** With what a shape is painted. What nobody has coloured is filled with black. */
function paintOf(shape: SVGElement, name: (typeof painted)[number]): Colour | undefined {
  if (name === 'fill' && shape.matches('line')) return
  for (let part: Element | null = shape; part instanceof SVGElement; part = part.parentElement) {
    const paint = ownPaint(part, name)
    if (paint && paint !== 'inherit') return colourOn(white, paint)
  }
  return name === 'fill' ? black : undefined
}

const isDark = (colour: Colour) => !canBeRead(colour, [night])
const isBlack = (colour: Colour) => isDark(colour) && !hasHue(colour)
/** A grey that hardly shows on white paper. */
const isPale = (colour: Colour) => !hasHue(colour) && contrast(colour, white) < 2

/**
 * A drawing in black alone, such as an icon in a line, is written in the colour of the text. Others keep the paper for which
 * they were made, which their labels tell best: white, or dark for pale ones.
 */
function settleDrawing(drawing: SVGElement, paper: Paper): void {
  const drawn = [...drawing.querySelectorAll<SVGElement>(shapes)].filter((shape) => !shape.closest(stencils))
  const inksOf = (shapes: readonly SVGElement[], names: readonly (typeof painted)[number][] = painted) =>
    shapes.flatMap((shape) => names.map((name) => paintOf(shape, name))).filter((colour) => colour !== undefined)
  const labels = drawn.filter((shape) => shape.matches('text'))
  // They belong to the drawing's other measures, and don't grow with the text around it.
  if (labels.length > 0 && !drawing.hasAttribute('font-size')) drawing.style.fontSize ||= '16px'
  const inks = inksOf(drawn)
  if (paper.ground || drawing.style.backgroundColor || inks.length === 0) return
  if (inks.every(isBlack)) {
    writeInTextColour(drawing)
    return
  }
  const grounds = inksOf(
    drawn.filter((shape) => !shape.matches('text')),
    ['fill'],
  )
  const isForNight = [...(labels.length > 0 ? inksOf(labels) : inks), ...grounds].every(isPale)
  if (!isForNight && !inks.some(isDark)) return
  drawing.style.backgroundColor = written(isForNight ? night : white)
  drawing.style.color ||= written(isForNight ? white : black)
}

function writeInTextColour(drawing: SVGElement): void {
  if (!ownPaint(drawing, 'fill')) drawing.style.setProperty('fill', 'black')
  for (const part of [drawing, ...drawing.querySelectorAll<SVGElement>('*')]) {
    for (const name of painted) {
      const colour = colourOn(white, ownPaint(part, name))
      if (colour && isBlack(colour)) part.style.setProperty(name, 'var(--FontColor_1)')
    }
  }
}

export function settleColours(parent: ParentNode, paper: Paper = {}): void {
  for (const element of parent.children) {
    if (element instanceof SVGElement) settleDrawing(element, paper)
    else settleColours(element, element instanceof HTMLElement ? settle(element, paper) : paper)
  }
}
