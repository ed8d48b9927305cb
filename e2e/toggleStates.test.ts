/**
 * Tests that active controls have a visible mark, so that users who can't see their colour, in sunlight for
 * example, recognise them.
 */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { activateTool, ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow

setUpFixtures()

/** Minimum area of a mark in px². Smaller marks can't be seen in sunlight. */
const minMarkArea = 20

/**
 * Returns the area in px² that is painted on an element and next to it. The colour of the paint doesn't matter,
 * as long as it is visible.
 */
async function paintedArea(element: Locator): Promise<number> {
  // The clip reaches 3 px beyond the element on each side, so that a mark drawn just outside its
  // box counts too. A box of 24 by 24 px gives a clip of 30 by 30 px.
  const margin = 3
  const { x, y, width, height } = (await element.boundingBox())!
  const clip = { x: x - margin, y: y - margin, width: width + 2 * margin, height: height + 2 * margin }
  const screenshot = (await element.page().screenshot({ clip })).toString('base64')
  return element.page().evaluate(async (data) => {
    const picture = new Image()
    picture.src = `data:image/png;base64,${data}`
    await picture.decode()
    const { width, height } = picture
    const ctx = new OffscreenCanvas(width, height).getContext('2d')!
    ctx.drawImage(picture, 0, 0)
    const pixels = ctx.getImageData(0, 0, width, height).data
    const greys = Array.from({ length: width * height }, (_, i) => {
      // Each pixel has four bytes, so the view from 4 * i starts with the red of pixel i. Alpha is
      // ignored.
      const [r, g, b] = pixels.subarray(4 * i)
      // Weighted brightness makes two different colours equal if they are equally light: red (255,
      // 0, 0) and green (0, 130, 0) both give about 76. A mark that differs only in hue therefore
      // adds no area.
      return 0.299 * r + 0.587 * g + 0.114 * b
    })
    // The top left pixel stands for the background. It lies in the margin, outside the element's
    // own box.
    const contrasts = greys.map((grey) => Math.abs(grey - greys[0]))
    const minContrast = 50
    // Half of the strongest contrast leaves out faint edges. With a strongest contrast of 180,
    // pixels above 90 count; with 60, the minimum of 50 applies; with 40, nothing counts and the
    // area is 0.
    const threshold = Math.max(Math.max(...contrasts) / 2, minContrast)
    // The screenshot has device pixels, so the count is divided by the square of the pixel ratio:
    // at a ratio of 3, 180 pixels are 20 px².
    return contrasts.filter((contrast) => contrast > threshold).length / devicePixelRatio ** 2
  }, screenshot)
}

test.each([{ dark: false }, { dark: true }])(
  'active controls have a visible mark that inactive controls lack, with the theme %o',
  async (theme) => {
    const chart = await ChartPage.open(browser, standin, { ...theme, query: { fullType: '1' } })
    const { page } = chart
    await chart.waitForBars()
    const markAreas: Record<string, number> = {}
    async function measureMark(
      name: string,
      control: Locator,
      markedElement = control.locator('.icon').first(),
    ): Promise<void> {
      // Scrolling comes before both measurements, so that they show the element in the same place.
      await markedElement.evaluate((element) => element.scrollIntoView({ inline: 'center', block: 'nearest' }))
      const areaWhenOff = await paintedArea(markedElement)
      await control.tap()
      await page.waitForTimeout(300)
      // The difference removes what the icon paints in either state. The control must be off at
      // first, because the tap toggles it.
      markAreas[name] = (await paintedArea(markedElement)) - areaWhenOff
    }

    await activateTool(page, T.VERTICAL_LINE)
    await page.touchscreen.tap(150, 450)
    await measureMark('lock of a drawing', page.locator('.edit-tools .tools > .tap').last())

    await page.getByRole('button', { name: 'Drawing', exact: true }).tap()
    const selectedOptions = page.getByRole('option', { selected: true })
    const magnetMenu = page.locator('.kinds').first()
    await magnetMenu.tap()
    await page.getByRole('option').first().waitFor()
    expect(await selectedOptions.count(), 'options selected while the magnet is off').toBe(0)
    await page.locator('.cover').tap({ position: { x: 5, y: 5 } })
    // The names must follow the order of the buttons in the page, because each is found by its
    // index.
    for (const [i, name] of ['stay in drawing mode', 'magnet', 'lock all', 'hide'].entries()) {
      await measureMark(name, page.locator('.keys button[aria-pressed]').nth(i))
    }
    await magnetMenu.tap()
    expect(await selectedOptions.allTextContents()).toEqual(['Weak Magnet'])
    await page.locator('.cover').tap({ position: { x: 5, y: 5 } })
    await page.getByRole('button', { name: 'Lines' }).tap()
    await page.locator('.side-row .tap').nth(4).tap()
    await page.getByRole('button', { name: 'Close' }).last().tap()
    // The sheet must be gone before the favourite tool is measured and tapped.
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
    await measureMark('favourite tool', page.locator('.holder .tap').first())

    // Also tests a dark chart on a light page, and a light chart on a dark page.
    await chart.addIndicators(T.INDEX_SHOCK_RSI)
    await page.evaluate(
      (type) => {
        const { webChartPanelArray, webchart_kLine_theme_options, set_webchartBackground_logoColor_textColor } = window
        for (const panel of webChartPanelArray) panel._themeOption = webchart_kLine_theme_options(type)!
        set_webchartBackground_logoColor_textColor()
      },
      theme.dark ? 1 : 4,
    )
    await measureMark('selected panel border', page.locator('.border'), page.locator('.border'))
    // The areas are compared only at the end, so that a failure lists every weak mark with its
    // area.
    expect(Object.entries(markAreas).filter(([, area]) => area < minMarkArea)).toEqual([])
  },
)
