/**
 * Makes the colours inside an article readable in the light and the dark theme. Word processors write black on white
 * into every paragraph. So on the page's own background, black, white and grey are replaced by the theme's colours, and
 * other text colours become lighter or darker if they would be hard to read. On a coloured background, such as that of
 * a marked word or a table's head, the article keeps its colours, unless a text would be hard to read.
 */

type Colour = readonly [red: number, green: number, blue: number]

const white: Colour = [255, 255, 255]
const black: Colour = [0, 0, 0]
const darkBackground: Colour = [17, 18, 20]
const pageBackgrounds: readonly Colour[] = [white, darkBackground]
/** The minimum contrast ratio between a text and its background. */
const minContrast = 3.8
/**
 * The minimum difference between the strongest and the weakest of red, green and blue. With a smaller one, a colour
 * counts as grey.
 */
const minChroma = 26

const canvas = document.createElement('canvas')
canvas.width = canvas.height = 1
const context = canvas.getContext('2d')
const colourCache = new Map<string, Colour | undefined>()
const nonColourKeyword = /^(inherit|initial|unset|revert|currentcolor)/i

/**
 * Mixes a CSS colour, which may be transparent, with the background behind it. Returns undefined for a text that isn't
 * a colour by itself, such as "inherit".
 */
function resolveColour(background: Colour, cssColour: string): Colour | undefined {
  if (!cssColour) return
  const key = `${background} ${cssColour}`
  // Caches the colours, because an article may have thousands of coloured words, but has only a few colours.
  if (!colourCache.has(key)) colourCache.set(key, blendColour(background, cssColour))
  return colourCache.get(key)
}

function blendColour(background: Colour, cssColour: string): Colour | undefined {
  const rgbMatch = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(cssColour)
  if (rgbMatch) return [Number(rgbMatch[1]), Number(rgbMatch[2]), Number(rgbMatch[3])]
  if (!context || nonColourKeyword.test(cssColour) || !CSS.supports('color', cssColour)) return
  for (const paint of [toCss(background), cssColour]) {
    context.fillStyle = paint
    context.fillRect(0, 0, 1, 1)
  }
  const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
  return [red, green, blue]
}

const hasHue = (colour: Colour) => Math.max(...colour) - Math.min(...colour) >= minChroma

/** Returns the relative luminance of a colour plus 0.05, as needed for the contrast ratio. */
function contrastLuminance(colour: Colour): number {
  const [red, green, blue] = colour.map((channel) => {
    const value = channel / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05
}
const contrast = (a: Colour, b: Colour) =>
  Math.max(contrastLuminance(a), contrastLuminance(b)) / Math.min(contrastLuminance(a), contrastLuminance(b))
const isReadable = (textColour: Colour, backgrounds: readonly Colour[]) =>
  backgrounds.every((background) => contrast(textColour, background) >= minContrast)

const toCss = (colour: Colour) => `rgb(${colour.map(Math.round).join(', ')})`

const shadeCache = new Map<Colour, Colour>()

/** Returns the colour itself if it is readable in both themes, otherwise its nearest shade that is. */
function shadeForBothThemes(colour: Colour): Colour {
  const shade = shadeCache.get(colour) ?? findShade(colour)
  shadeCache.set(colour, shade)
  return shade
}

function findShade(colour: Colour): Colour {
  if (isReadable(colour, pageBackgrounds)) return colour
  const targetColour = isReadable(colour, [white]) ? white : black
  for (let ratio = 0.05; ratio < 1; ratio += 0.05) {
    const shade = colour.map((channel, i) => channel + (targetColour[i]! - channel) * ratio) as unknown as Colour
    if (isReadable(shade, pageBackgrounds)) return shade
  }
  return colour
}

const blackOrWhiteOn = (background: Colour) => (contrast(white, background) >= minContrast ? white : black)

/**
 * Elements that get their text colour from the page's style sheet. Where an article sets a background, this colour may
 * be unreadable, so it is replaced.
 */
const colouredByPage = 'a, h4, blockquote'

/** The colours that an element inherits from the article. */
interface ArticleColours {
  /** Undefined where the page's own background is visible. */
  readonly background?: Colour
  /** Undefined where the text has the theme's colour. */
  readonly textColour?: Colour
}

/** Returns the colour in an HTML attribute. Adds the "#" that is missing in some old articles. */
const attributeColour = (element: Element, name: string) =>
  (element.getAttribute(name) ?? '').replace(/^[\da-f]{6}$/i, '#$&')

/**
 * Removes or replaces the colours of an element, as the top of this file explains. Returns the colours
 * that its children inherit.
 */
function adaptElementColours(element: HTMLElement, inherited: ArticleColours): ArticleColours {
  const { style } = element
  const declaredBackground = resolveColour(
    inherited.background ?? white,
    style.backgroundColor || attributeColour(element, 'bgcolor'),
  )
  const declaredTextColour = resolveColour(white, style.color || attributeColour(element, 'color'))
  style.removeProperty('-webkit-text-fill-color')
  // There is no way to tell whether a text is readable on a picture or a gradient.
  if (/gradient|url/.test(style.backgroundImage) && element.textContent?.trim())
    style.removeProperty('background-image')

  const background =
    declaredBackground && (inherited.background || hasHue(declaredBackground)) ? declaredBackground : undefined
  if (background) {
    style.backgroundColor = toCss(background)
    style.setProperty('--ground', toCss(background))
  } else {
    style.removeProperty('background-color')
    element.removeAttribute('bgcolor')
  }
  const visibleBackground = background ?? inherited.background
  if (visibleBackground) {
    const textColour =
      [declaredTextColour, inherited.textColour].find((colour) => colour && isReadable(colour, [visibleBackground])) ??
      blackOrWhiteOn(visibleBackground)
    if (background || declaredTextColour || element.matches(colouredByPage)) style.color = toCss(textColour)
    return { background: visibleBackground, textColour }
  }
  if (!declaredTextColour) return inherited
  if (hasHue(declaredTextColour)) {
    const shade = shadeForBothThemes(declaredTextColour)
    if (shade !== declaredTextColour) style.color = toCss(shade)
    return { textColour: declaredTextColour }
  }
  element.removeAttribute('color')
  // Inside a coloured text, a black or grey word gets the theme's text colour.
  style.color = inherited.textColour ? 'var(--FontColor_1)' : ''
  return {}
}

const shapeSelector = 'path, line, polyline, polygon, rect, circle, ellipse, text'
const paintProperties = ['fill', 'stroke'] as const
/** SVG elements whose content is only painted where another element refers to it. */
const definitionSelector = 'defs, clipPath, mask, marker, pattern, symbol'

/** Returns the fill or stroke that is set on the SVG element itself, not inherited. */
const declaredPaint = (element: SVGElement, property: string) =>
  element.style.getPropertyValue(property) || element.getAttribute(property) || ''

/** Returns the fill or stroke colour of a shape, which may be inherited. By default, shapes are filled with black. */
function shapeColour(shape: SVGElement, property: (typeof paintProperties)[number]): Colour | undefined {
  if (property === 'fill' && shape.matches('line')) return
  for (let element: Element | null = shape; element instanceof SVGElement; element = element.parentElement) {
    const paint = declaredPaint(element, property)
    if (paint && paint !== 'inherit') return resolveColour(white, paint)
  }
  return property === 'fill' ? black : undefined
}

const isDark = (colour: Colour) => !isReadable(colour, [darkBackground])
const isBlack = (colour: Colour) => isDark(colour) && !hasHue(colour)
/** Whether a colour is a grey that is hardly visible on white. */
const isPale = (colour: Colour) => !hasHue(colour) && contrast(colour, white) < 2

/**
 * Adapts an SVG drawing to the theme. A drawing in black only, such as an icon in a line of text, gets the theme's text
 * colour.
 * Other drawings get the background for which they were made: dark if their labels and fills are pale, white if they
 * contain a dark colour.
 */
function adaptSvgColours(svg: SVGElement, inherited: ArticleColours): void {
  const visibleShapes = [...svg.querySelectorAll<SVGElement>(shapeSelector)].filter(
    (shape) => !shape.closest(definitionSelector),
  )
  const coloursOf = (
    shapes: readonly SVGElement[],
    properties: readonly (typeof paintProperties)[number][] = paintProperties,
  ) =>
    shapes
      .flatMap((shape) => properties.map((property) => shapeColour(shape, property)))
      .filter((colour) => colour !== undefined)
  const labels = visibleShapes.filter((shape) => shape.matches('text'))
  // The labels fit the size of the drawing, so they don't follow the font size of the text around it.
  if (labels.length > 0 && !svg.hasAttribute('font-size')) svg.style.fontSize ||= '16px'
  const colours = coloursOf(visibleShapes)
  if (inherited.background || svg.style.backgroundColor || colours.length === 0) return
  if (colours.every(isBlack)) {
    applyThemeTextColour(svg)
    return
  }
  const fillColours = coloursOf(
    visibleShapes.filter((shape) => !shape.matches('text')),
    ['fill'],
  )
  const isForDarkBackground = [...(labels.length > 0 ? coloursOf(labels) : colours), ...fillColours].every(isPale)
  if (!isForDarkBackground && !colours.some(isDark)) return
  svg.style.backgroundColor = toCss(isForDarkBackground ? darkBackground : white)
  svg.style.color ||= toCss(isForDarkBackground ? white : black)
}

function applyThemeTextColour(svg: SVGElement): void {
  if (!declaredPaint(svg, 'fill')) svg.style.setProperty('fill', 'black')
  for (const element of [svg, ...svg.querySelectorAll<SVGElement>('*')]) {
    for (const property of paintProperties) {
      const colour = resolveColour(white, declaredPaint(element, property))
      if (colour && isBlack(colour)) element.style.setProperty(property, 'var(--FontColor_1)')
    }
  }
}

export function adaptColours(parent: ParentNode, inherited: ArticleColours = {}): void {
  for (const element of parent.children) {
    if (element instanceof SVGElement) adaptSvgColours(element, inherited)
    else adaptColours(element, element instanceof HTMLElement ? adaptElementColours(element, inherited) : inherited)
  }
}
