/**
 * Renders the drawings in this folder to the PNG files of the engine, for screens with a pixel ratio of 3. Run it after
 * changing a drawing: `node h5_chart/webchart/image/source/draw.mjs`, with CHROMIUM_PATH set.
 */
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright'

const light = { card: '#f7f8fa', edge: '#dfe2e8', soft: '#dfe2e8', ink: '#a4aab8' }
const dark = { card: '#1a1c20', edge: '#2f3238', soft: '#34373e', ink: '#70757f' }

const pictures = [
  ['loading', 'loading', {}],
  ['noData', 'noData', light],
  ['noData', 'noData_dark', dark],
  ['noNetwork', 'noNetwork', light],
  ['noNetwork', 'noNetwork_dark', dark],
]

const pathOf = (name) => fileURLToPath(new URL(name, import.meta.url))
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH })
const page = await browser.newPage({ deviceScaleFactor: 3 })
for (const [drawing, name, colours] of pictures) {
  const style = Object.entries(colours).map(([key, colour]) => `--${key}:${colour}`)
  const svg = await readFile(pathOf(`${drawing}.svg`), 'utf8')
  await page.setContent(`<body style="margin:0;${style.join(';')}">${svg}`)
  await page.locator('svg').screenshot({ path: pathOf(`../${name}.png`), omitBackground: true })
}
await browser.close()
