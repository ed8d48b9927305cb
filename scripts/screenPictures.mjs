/**
 * Draws the pictures that the chart page's screens show, and writes them to `h5_chart/app/image/`: most of them for
 * the light and for the dark theme. After a change in this file, run `node scripts/screenPictures.mjs`, and commit the
 * new pictures.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { installChromium, installPackages, root } from './setup.mjs'

/**
 * Each palette goes whole to the drawing functions below, which pick the colours they need by
 * name. So every palette must have all of these keys.
 */
const lightColours = {
  background: '#ffffff',
  gridLine: '#d9dce2',
  text: '#1f2533',
  secondaryText: '#646b78',
  outline: '#a4a9b3',
  accent: '#1f2533',
  rising: ['#00a480', '#00a480'],
  falling: ['#e63c51', '#e63c51'],
}
/**
 * Overrides follow the spread, so they win. `rising` and `falling` aren't overridden and stay the
 * same as in the light palette.
 */
const darkColours = {
  ...lightColours,
  background: '#18191c',
  gridLine: '#33363c',
  text: '#e6e7eb',
  secondaryText: '#989da8',
  outline: '#5f646e',
  accent: '#fbdc1b',
}
/** The colours of the engine's themes. `rising` and `falling` have the colours of a candle's frame and body. */
const themes = {
  1: lightColours,
  2: { ...darkColours, background: '#111214', rising: ['#1bcf3b', '#000014'], falling: ['#1bcf3b', '#ffffff'] },
  3: { ...lightColours, rising: ['#000014', '#ffffff'], falling: ['#000014', '#000014'] },
  4: { ...darkColours, background: '#111214' },
}

/**
 * The grid, the crosshair and the phone pictures repeat 358 and 150 as plain numbers in their SVG
 * code. A new size must be entered there, too.
 */
const width = 358
const height = 150

// ---- Parts of the pictures ----

const candleDistance = 10
/** Returns the vertical position of a candle's closing price. All pictures show the same waves. */
const priceAt = (i) => 75 - 28 * Math.sin(i / 5) - 9 * Math.sin(i / 1.7) + i * 0.4

/**
 * A candle opens where the one before it closes. Vertical positions grow downwards, so a close
 * with a smaller number is a higher price: candle 0 goes from about 85.2 to 75 and counts as
 * rising. The body is at least 1.5 high, so that it stays visible if both prices are almost equal.
 */
function candle(i, { rising, falling }, priceShift = 0, left = 0) {
  const [open, close] = [priceAt(i - 1) + priceShift, priceAt(i) + priceShift]
  const [frameColour, bodyColour] = close <= open ? rising : falling
  const x = left + i * candleDistance + candleDistance / 2
  const [top, bottom] = [Math.min(open, close), Math.max(open, close, Math.min(open, close) + 1.5)]
  return `<path d="M${x} ${top - 5}V${top}M${x} ${bottom}V${bottom + 5}" stroke="${frameColour}"/>
    <rect x="${x - 3}" y="${top}" width="6" height="${bottom - top}" fill="${bodyColour}" stroke="${frameColour}"/>`
}
/**
 * Draws the candles from `from` up to, but without, `to`. They keep the position of their index,
 * so `from: 16` starts at 160, not at the left edge. Without `shiftOf`, the shift is undefined,
 * and `candle` uses its default of 0.
 */
const candles = (colours, { from = 0, to = 34, shiftOf, left } = {}) =>
  Array.from({ length: to - from }, (_, k) => candle(from + k, colours, shiftOf?.(from + k), left)).join('')

const grid = ({ gridLine }) =>
  `<path d="M0 37.5H358M0 75.5H358M0 112.5H358M89.5 0V150M179.5 0V150M268.5 0V150" stroke="${gridLine}" stroke-width=".5"/>`
/**
 * `y` is the baseline of the text. The text goes into the SVG code unescaped, so it must not
 * contain `<` or `&`.
 */
const label = (x, y, text, colour, fontSize = 9) =>
  `<text x="${x}" y="${y}" fill="${colour}" font-size="${fontSize}" font-family="Roboto, sans-serif">${text}</text>`
/**
 * The default `x` is the middle of candle 23: 23 * 10 + 5 = 235.
 */
const crosshair = ({ secondaryText }, x = 235, y = 60) =>
  `<path d="M0 ${y}H358M${x} 0V150" stroke="${secondaryText}" stroke-dasharray="3 3" stroke-width=".75"/>`
/**
 * The filled box covers what was drawn before it. So it must come after the candles, and before
 * its own content.
 */
const box = (x, y, boxWidth, boxHeight, { background, outline }) =>
  `<rect x="${x}" y="${y}" width="${boxWidth}" height="${boxHeight}" rx="4" fill="${background}" stroke="${outline}" stroke-width=".75"/>`
/** Highlights a candle, with an arrow below it. */
const highlightBar = (i, { accent }) => {
  // The same middle as in `candle` without a `left` offset, so the mark only fits candles that
  // aren't moved.
  const x = i * candleDistance + candleDistance / 2
  return `<path d="M${x} 128V138M${x - 4} 132L${x} 127L${x + 4} 132" stroke="${accent}" stroke-width="1.5" fill="none"/>
    <rect x="${x - 7}" y="12" width="14" height="110" rx="3" fill="${accent}" fill-opacity=".1"/>`
}
/**
 * Content uses coordinates from 0 to 24, whatever the size. The line width grows with the picture:
 * a width of 1 becomes 4 at a size of 96.
 */
const iconPicture = (
  content,
  colour,
  size,
  lineWidth = 0.75,
) => `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}"
  viewBox="0 0 24 24" fill="none" stroke="${colour}" stroke-width="${lineWidth}" stroke-linecap="round" stroke-linejoin="round">${content}</svg>`
/**
 * SVG paints in the order of the code: first the background, then the grid, then the content.
 * `fill="none"` is inherited, so that paths without a fill of their own remain lines.
 */
const chartPicture = (
  colours,
  content,
) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" fill="none">
  <rect width="${width}" height="${height}" fill="${colours.background}"/>${grid(colours)}${content}</svg>`

const prices = ['O=2464.18', 'H=2471.52', 'L=2462.90', 'C=2469.09']
const indicatorLegend = (colours) => label(8, 16, 'MA(5)', colours.secondaryText) + label(38, 16, '2466.31', '#3b82f6')
/**
 * Each path fits into a square of 20 by 20. The toolbars place the icons 24 apart, which leaves 4
 * between the squares.
 */
const toolIcons = ['M4 16L16 4', 'M3 10H17', 'M3 5H17M3 10H17M3 15H17', 'M4 5H16V15H4Z', 'M5 5H15M10 5V15']

// ---- Previews in the chart's settings ----

const settingPreviews = {
  // Ends at candle 27, so that the space to the right of the marked candle stays empty.
  periodChange_new: (colours) => candles(colours, { to: 28 }) + highlightBar(27, colours),
  // 36 candles fill the width: the body of the last one ends at 355 + 3 = 358.
  periodChange_last: (colours) => candles(colours, { to: 36 }) + highlightBar(35, colours),
  periodChange_left: (colours) => candles(colours, { to: 36 }) + highlightBar(0, colours),
  indicatorsData_need: (colours) => candles(colours) + crosshair(colours) + indicatorLegend(colours),
  indicatorsData_always: (colours) => candles(colours) + indicatorLegend(colours),
  ohlc_single: (colours) => candles(colours) + label(8, 16, prices.join(' '), colours.rising[0]),
  ohlc_multiple: (colours) =>
    candles(colours) + prices.map((price, i) => label(8, 16 + 12 * i, price, colours.rising[0])).join(''),
  // The box is drawn after the crosshair, because the horizontal line at 60 would otherwise run
  // through the third price, whose baseline is also at 60.
  ohlc_float: (colours) =>
    candles(colours) +
    crosshair(colours) +
    box(145, 22, 78, 56, colours) +
    prices.map((price, i) => label(153, 36 + 12 * i, price, colours.rising[0])).join(''),
  // The shift moves both ends of a candle. So the jump of 22 + 24 = 46 appears as a gap between
  // candles 16 and 17, not as one long candle.
  adjustment_none: (colours) => candles(colours, { shiftOf: (i) => (i < 17 ? -22 : 24) }) + highlightBar(17, colours),
  adjustment_forward: (colours) => candles(colours) + highlightBar(17, colours),
  drawTool_hide: (colours) => candles(colours),
  drawTool_h: (colours) =>
    candles(colours) +
    box(20, 12, 130, 26, colours) +
    toolIcons
      .map(
        (path, i) => `<path d="${path}" transform="translate(${26 + 24 * i} 15)" stroke="${colours.secondaryText}"/>`,
      )
      .join(''),
  drawTool_v: (colours) =>
    candles(colours) +
    box(12, 10, 26, 130, colours) +
    toolIcons
      .map(
        (path, i) => `<path d="${path}" transform="translate(15 ${16 + 24 * i})" stroke="${colours.secondaryText}"/>`,
      )
      .join(''),
  // Shows candles 16 to 18. `x` is the middle of candle 17, and the two ticks stand at the edges
  // of its space. `.5` is appended as text, so `x` must be an integer: 170 becomes 170.5.
  kLineTime: (colours) => {
    const x = 175
    return (
      candles(colours, { from: 16, to: 19, left: 0 }) +
      `<path d="M0 112.5H358M${x - 5}.5 106V119M${x + 5}.5 106V119" stroke="${colours.outline}"/>` +
      label(x - 62, 130, '09:00', colours.text, 11) +
      label(x + 30, 130, '10:00', colours.text, 11) +
      `<path d="M${x - 28} 126L${x - 7} 119M${x + 28} 126L${x + 7} 119" stroke="${colours.accent}"/>`
    )
  },
}
// Adds six pictures of a phone, in which the chart becomes higher from picture to picture.
for (let level = 1; level <= 6; level++) {
  settingPreviews[`chartHeight_${level}`] = (colours) => {
    // From 49 at level 1 to 124 at level 6, which ends at 138, still inside the phone's frame.
    const chartHeight = 34 + 15 * level
    // Covers the grid that `chartPicture` has already drawn. The candles have half their size,
    // stay centred in the chart's height, and are cut off at its edges. The fixed id `c` is
    // enough, because the page shows one picture at a time.
    return `<rect width="358" height="150" fill="${colours.background}"/>
      <rect x="139" y="5" width="80" height="140" rx="8" stroke="${colours.outline}"/>
      <clipPath id="c"><rect x="139" y="14" width="80" height="${chartHeight}"/></clipPath>
      <g clip-path="url(#c)"><rect x="139" y="14" width="80" height="${chartHeight}" fill="${colours.accent}" fill-opacity=".06"/>
      <g transform="translate(134 ${14 + chartHeight / 2 - 38}) scale(.5)">${candles(colours, { to: 17 })}</g></g>
      <path d="M139 ${14 + chartHeight}H219" stroke="${colours.accent}"/>`
  }
}

/** Maps the paths of the pictures, without their ending, to their SVG code. */
const pictures = {}
// Must run after the loop that adds the `chartHeight` previews, or they would get no pictures.
for (const [name, draw] of Object.entries(settingPreviews)) {
  pictures[`setting/${name}`] = chartPicture(lightColours, draw(lightColours))
  pictures[`setting/${name}_dark`] = chartPicture(darkColours, draw(darkColours))
}
const themePreview = (colours) => chartPicture(colours, candles(colours))
// These palettes are complete themes, so each gets a single picture without a `_dark` variant.
// Only theme 0 has both.
for (const [type, colours] of Object.entries(themes)) pictures[`setting/theme_${type}`] = themePreview(colours)
Object.assign(pictures, {
  'setting/theme_0': themePreview(lightColours),
  'setting/theme_0_dark': themePreview(darkColours),
})

// ---- Icons ----

const iconPaths = {
  stockLogo: 'M12 22a10 10 0 100-20 10 10 0 000 20zM9 8v2M9 14v2M7.5 10h3v4h-3zM15 7v2M15 13v3M13.5 9h3v4h-3z',
  longPress:
    'M9 13.5V6.5a1.5 1.5 0 013 0V12l4.6 1c1 .2 1.5 1 1.4 2l-.6 5h-6l-4.2-5c-.8-1 .6-2.2 1.8-1.5zM5.5 7a5 5 0 0110 0',
}
for (const [name, path] of Object.entries(iconPaths)) {
  pictures[name] = iconPicture(`<path d="${path}"/>`, lightColours.secondaryText, 32, 1.25)
  pictures[`${name}_dark`] = iconPicture(`<path d="${path}"/>`, darkColours.secondaryText, 32, 1.25)
}
// These pictures have one grey for both themes, and therefore no `_dark` variant.
Object.assign(pictures, {
  loading: iconPicture('<path d="M12 3a9 9 0 019 9"/>', '#8a8f99', 32, 2),
  'icon-translate': iconPicture(
    '<path d="M4 6h9M8.5 4v2M11 6c-1 4-4 7-7 8.500M6 6c1 3 3.500 5.500 6 7M12.500 20l4-10 4 10M14 17h5"/>',
    '#8a8f99',
    20,
    1.5,
  ),
  // A neutral check mark instead of a trophy, because this picture also appears after a training with a loss.
  'replay-finish': iconPicture(
    '<path d="M12 21a9 9 0 100-18 9 9 0 000 18zM8 12.300l2.800 2.800L16 9.500"/>',
    '#8a8f99',
    96,
    1,
  ),
})

installPackages()
// Must come before the launch, because it stores the browser's path in CHROMIUM_PATH.
installChromium()
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH })
/**
 * Doubles the pixels: a chart of 358 by 150 becomes a file of 716 by 300.
 */
const page = await browser.newPage({ deviceScaleFactor: 2 })
const imageFolder = join(root, 'h5_chart/app/image')
mkdirSync(join(imageFolder, 'setting'), { recursive: true })
// All pictures share one page, so each must be saved before the next one replaces it.
for (const [name, svg] of Object.entries(pictures)) {
  await page.setContent(`<body style="margin:0;line-height:0">${svg}</body>`)
  // Leaves the background of the icons transparent. Charts paint their own.
  await page.locator('body > svg').screenshot({ path: join(imageFolder, `${name}.png`), omitBackground: true })
}
// The open browser would otherwise keep this script running.
await browser.close()
