/**
 * Draws the pictures of the screens into `h5_chart/app/image/`, each for the light and the dark theme. Run it after a change
 * here: `node scripts/screenPictures.mjs`. The pages only know the files.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { installChromium, installPackages, root } from './setup.mjs'

const light = {
  ground: '#ffffff',
  line: '#d9dce2',
  ink: '#1f2533',
  weak: '#646b78',
  faint: '#a4a9b3',
  needle: '#1f2533',
  rise: ['#00a480', '#00a480'],
  fall: ['#e63c51', '#e63c51'],
}
const dark = {
  ...light,
  ground: '#18191c',
  line: '#33363c',
  ink: '#e6e7eb',
  weak: '#989da8',
  faint: '#5f646e',
  needle: '#fbdc1b',
}
/** Frame and body of rising and falling candles, as the engine's own themes have them. */
const themes = {
  1: light,
  2: { ...dark, ground: '#111214', rise: ['#1bcf3b', '#000014'], fall: ['#1bcf3b', '#ffffff'] },
  3: { ...light, rise: ['#000014', '#ffffff'], fall: ['#000014', '#000014'] },
  4: { ...dark, ground: '#111214' },
}

const width = 358
const height = 150

// ---- Pieces ----

const step = 10
/** A calm market: the same waves in every picture. */
const priceAt = (i) => 75 - 28 * Math.sin(i / 5) - 9 * Math.sin(i / 1.7) + i * 0.4

function candle(i, { rise, fall }, shift = 0, left = 0) {
  const [open, close] = [priceAt(i - 1) + shift, priceAt(i) + shift]
  const [frame, body] = close <= open ? rise : fall
  const x = left + i * step + step / 2
  const [top, bottom] = [Math.min(open, close), Math.max(open, close, Math.min(open, close) + 1.5)]
  return `<path d="M${x} ${top - 5}V${top}M${x} ${bottom}V${bottom + 5}" stroke="${frame}"/>
    <rect x="${x - 3}" y="${top}" width="6" height="${bottom - top}" fill="${body}" stroke="${frame}"/>`
}
const candles = (look, { from = 0, to = 34, shift, left } = {}) =>
  Array.from({ length: to - from }, (_, k) => candle(from + k, look, shift?.(from + k), left)).join('')

const grid = ({ line }) =>
  `<path d="M0 37.5H358M0 75.5H358M0 112.5H358M89.5 0V150M179.5 0V150M268.5 0V150" stroke="${line}" stroke-width=".5"/>`
const text = (x, y, words, colour, size = 9) =>
  `<text x="${x}" y="${y}" fill="${colour}" font-size="${size}" font-family="Roboto, sans-serif">${words}</text>`
const crosshair = ({ weak }, x = 235, y = 60) =>
  `<path d="M0 ${y}H358M${x} 0V150" stroke="${weak}" stroke-dasharray="3 3" stroke-width=".75"/>`
const box = (x, y, w, h, { ground, faint }) =>
  `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="4" fill="${ground}" stroke="${faint}" stroke-width=".75"/>`
/** Marks the candle at which something happens. */
const mark = (i, { needle }) => {
  const x = i * step + step / 2
  return `<path d="M${x} 128V138M${x - 4} 132L${x} 127L${x + 4} 132" stroke="${needle}" stroke-width="1.5" fill="none"/>
    <rect x="${x - 7}" y="12" width="14" height="110" rx="3" fill="${needle}" fill-opacity=".1"/>`
}
const icon = (
  path,
  colour,
  size,
  stroke = 0.75,
) => `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}"
  viewBox="0 0 24 24" fill="none" stroke="${colour}" stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round">${path}</svg>`
const chart = (
  look,
  content,
) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" fill="none">
  <rect width="${width}" height="${height}" fill="${look.ground}"/>${grid(look)}${content}</svg>`

const prices = ['O=2464.18', 'H=2471.52', 'L=2462.90', 'C=2469.09']
const indicatorRow = (look) => text(8, 16, 'MA(5)', look.weak) + text(38, 16, '2466.31', '#3b82f6')
const tools = ['M4 16L16 4', 'M3 10H17', 'M3 5H17M3 10H17M3 15H17', 'M4 5H16V15H4Z', 'M5 5H15M10 5V15']

// ---- The previews of the chart's settings ----

const settings = {
  periodChange_new: (look) => candles(look, { to: 28 }) + mark(27, look),
  periodChange_last: (look) => candles(look, { to: 36 }) + mark(35, look),
  periodChange_left: (look) => candles(look, { to: 36 }) + mark(0, look),
  indicatorsData_need: (look) => candles(look) + crosshair(look) + indicatorRow(look),
  indicatorsData_always: (look) => candles(look) + indicatorRow(look),
  ohlc_single: (look) => candles(look) + text(8, 16, prices.join(' '), look.rise[0]),
  ohlc_multiple: (look) => candles(look) + prices.map((price, i) => text(8, 16 + 12 * i, price, look.rise[0])).join(''),
  ohlc_float: (look) =>
    candles(look) +
    crosshair(look) +
    box(145, 22, 78, 56, look) +
    prices.map((price, i) => text(153, 36 + 12 * i, price, look.rise[0])).join(''),
  adjustment_none: (look) => candles(look, { shift: (i) => (i < 17 ? -22 : 24) }) + mark(17, look),
  adjustment_forward: (look) => candles(look) + mark(17, look),
  drawTool_hide: (look) => candles(look),
  drawTool_h: (look) =>
    candles(look) +
    box(20, 12, 130, 26, look) +
    tools
      .map((path, i) => `<path d="${path}" transform="translate(${26 + 24 * i} 15)" stroke="${look.weak}"/>`)
      .join(''),
  drawTool_v: (look) =>
    candles(look) +
    box(12, 10, 26, 130, look) +
    tools
      .map((path, i) => `<path d="${path}" transform="translate(15 ${16 + 24 * i})" stroke="${look.weak}"/>`)
      .join(''),
  kLineTime: (look) => {
    const x = 175
    return (
      candles(look, { from: 16, to: 19, left: 0 }) +
      `<path d="M0 112.5H358M${x - 5}.5 106V119M${x + 5}.5 106V119" stroke="${look.faint}"/>` +
      text(x - 62, 130, '09:00', look.ink, 11) +
      text(x + 30, 130, '10:00', look.ink, 11) +
      `<path d="M${x - 28} 126L${x - 7} 119M${x + 28} 126L${x + 7} 119" stroke="${look.needle}"/>`
    )
  },
}
/** A phone on which the chart takes more and more of the page. */
for (let level = 1; level <= 6; level++) {
  settings[`chartHeight_${level}`] = (look) => {
    const chartHeight = 34 + 15 * level
    return `<rect width="358" height="150" fill="${look.ground}"/>
      <rect x="139" y="5" width="80" height="140" rx="8" stroke="${look.faint}"/>
      <clipPath id="c"><rect x="139" y="14" width="80" height="${chartHeight}"/></clipPath>
      <g clip-path="url(#c)"><rect x="139" y="14" width="80" height="${chartHeight}" fill="${look.needle}" fill-opacity=".06"/>
      <g transform="translate(134 ${14 + chartHeight / 2 - 38}) scale(.5)">${candles(look, { to: 17 })}</g></g>
      <path d="M139 ${14 + chartHeight}H219" stroke="${look.needle}"/>`
  }
}

const pictures = {}
for (const [stem, draw] of Object.entries(settings)) {
  pictures[`setting/${stem}`] = chart(light, draw(light))
  pictures[`setting/${stem}_dark`] = chart(dark, draw(dark))
}
const themed = (look) => chart(look, candles(look))
for (const [type, look] of Object.entries(themes)) pictures[`setting/theme_${type}`] = themed(look)
Object.assign(pictures, { 'setting/theme_0': themed(light), 'setting/theme_0_dark': themed(dark) })

// ---- Small pictures ----

const small = {
  stockLogo: 'M12 22a10 10 0 100-20 10 10 0 000 20zM9 8v2M9 14v2M7.5 10h3v4h-3zM15 7v2M15 13v3M13.5 9h3v4h-3z',
  longPress:
    'M9 13.5V6.5a1.5 1.5 0 013 0V12l4.6 1c1 .2 1.5 1 1.4 2l-.6 5h-6l-4.2-5c-.8-1 .6-2.2 1.8-1.5zM5.5 7a5 5 0 0110 0',
}
for (const [stem, path] of Object.entries(small)) {
  pictures[stem] = icon(`<path d="${path}"/>`, light.weak, 32, 1.25)
  pictures[`${stem}_dark`] = icon(`<path d="${path}"/>`, dark.weak, 32, 1.25)
}
Object.assign(pictures, {
  loading: icon('<path d="M12 3a9 9 0 019 9"/>', '#8a8f99', 32, 2),
  'icon-translate': icon(
    '<path d="M4 6h9M8.5 4v2M11 6c-1 4-4 7-7 8.500M6 6c1 3 3.500 5.500 6 7M12.500 20l4-10 4 10M14 17h5"/>',
    '#8a8f99',
    20,
    1.5,
  ),
  // It also stands over a training that lost money: it says that all is done, and praises nobody.
  'replay-finish': icon(
    '<path d="M12 21a9 9 0 100-18 9 9 0 000 18zM8 12.300l2.800 2.800L16 9.500"/>',
    '#8a8f99',
    96,
    1,
  ),
})

installPackages()
installChromium()
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH })
const page = await browser.newPage({ deviceScaleFactor: 2 })
const folder = join(root, 'h5_chart/app/image')
mkdirSync(join(folder, 'setting'), { recursive: true })
for (const [stem, svg] of Object.entries(pictures)) {
  await page.setContent(`<body style="margin:0;line-height:0">${svg}</body>`)
  await page.locator('body > svg').screenshot({ path: join(folder, `${stem}.png`), omitBackground: true })
}
await browser.close()
