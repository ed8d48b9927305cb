/** A trader in the sun, who may see no green, looks at what is on: it has a mark that it lacks when it is off. */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { ChartPage, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'

setStage()

/** px²: a smaller mark is lost in the sun. */
const leastMark = 20

/** px² that are inked there and close by. Neither the ink's colour nor its strength counts, as long as it can be seen. */
async function inkAt(place: Locator): Promise<number> {
  const around = 3
  const { x, y, width, height } = (await place.boundingBox())!
  const clip = { x: x - around, y: y - around, width: width + 2 * around, height: height + 2 * around }
  const shot = (await place.page().screenshot({ clip })).toString('base64')
  return place.page().evaluate(async (data) => {
    const picture = new Image()
    picture.src = `data:image/png;base64,${data}`
    await picture.decode()
    const { width, height } = picture
    const ctx = new OffscreenCanvas(width, height).getContext('2d')!
    ctx.drawImage(picture, 0, 0)
    const pixels = ctx.getImageData(0, 0, width, height).data
    const greys = Array.from({ length: width * height }, (_, i) => {
      const [r, g, b] = pixels.subarray(4 * i)
      return 0.299 * r + 0.587 * g + 0.114 * b
    })
    const contrasts = greys.map((grey) => Math.abs(grey - greys[0]))
    const leastContrast = 50
    const edge = Math.max(Math.max(...contrasts) / 2, leastContrast)
    return contrasts.filter((contrast) => contrast > edge).length / devicePixelRatio ** 2
  }, shot)
}

test.each([{ dark: false }, { dark: true }])('what is on has a mark of its own: %o', async (look) => {
  const chart = await ChartPage.open(browser, standin, { ...look, more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const marks: Record<string, number> = {}
  async function turnOn(name: string, control: Locator, shown = control.locator('.icon').first()): Promise<void> {
    await shown.evaluate((element) => element.scrollIntoView({ inline: 'center', block: 'nearest' }))
    const off = await inkAt(shown)
    await control.tap()
    await page.waitForTimeout(300)
    marks[name] = (await inkAt(shown)) - off
  }

  await takeTool(page, T.VERTICAL_LINE)
  await page.touchscreen.tap(150, 450)
  await turnOn('a lock', page.locator('.edit-tools .tools > .tap').last())

  await page.getByRole('button', { name: 'Drawing', exact: true }).tap()
  const chosen = page.getByRole('option', { selected: true })
  const magnets = page.locator('.kinds').first()
  await magnets.tap()
  await page.getByRole('option').first().waitFor()
  expect(await chosen.count(), 'while the magnet is off').toBe(0)
  await page.locator('.cover').tap({ position: { x: 5, y: 5 } })
  for (const [i, name] of ['to stay in drawing mode', 'the magnet', 'to lock all', 'to hide'].entries()) {
    await turnOn(name, page.locator('.keys button[aria-pressed]').nth(i))
  }
  await magnets.tap()
  expect(await chosen.allTextContents()).toEqual(['Weak Magnet'])
  await page.locator('.cover').tap({ position: { x: 5, y: 5 } })
  await page.getByRole('button', { name: 'Lines' }).tap()
  await page.locator('.side-row .tap').nth(4).tap()
  await page.getByRole('button', { name: 'Close' }).last().tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await turnOn('a tool', page.locator('.holder .tap').first())

  // A chart may be dark on a light page, and light on a dark one.
  await chart.addIndicators(T.INDEX_SHOCK_RSI)
  await page.evaluate(
    (type) => {
      const { webChartPanelArray, webchart_kLine_theme_options, set_webchartBackground_logoColor_textColor } =
        Object(window)
      for (const panel of webChartPanelArray) panel._themeOption = webchart_kLine_theme_options(type)
      set_webchartBackground_logoColor_textColor()
    },
    look.dark ? 1 : 4,
  )
  await turnOn('a border', page.locator('.border'), page.locator('.border'))
  expect(Object.entries(marks).filter(([, mark]) => mark < leastMark)).toEqual([])
})
