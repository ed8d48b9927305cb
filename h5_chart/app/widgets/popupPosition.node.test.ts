/*
 * Checks the position functions with plain rectangles and sizes, so nothing has to be rendered.
 * The helper `at` turns a corner and a size into the four edges that the functions read, and
 * `window` is a plain size here that hides the browser's global. The expected numbers follow from
 * the gaps and limits in `popupPosition.ts`, so a changed constant there changes them too.
 */
import { expect, test } from 'vitest'
import { computeDropdownPosition, computeSelectorPosition, computeTipLayout, findFreePosition } from './popupPosition'

const window = { width: 390, height: 700 }
const at = (left: number, top: number, width = 100, height = 40) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})

test('a list opens on the side of its opener where it fits, or on the larger side if it fits on neither', () => {
  const menu = { width: 200, height: 160 }
  const longList = { width: 200, height: 900 }
  expect(computeDropdownPosition(at(10, 100), menu, window)).toEqual({ left: 10, top: 146 })
  // Below the opener there are 700 - 640 - 6 = 54 px, too few for the menu's 160 + 8, so it opens
  // above.
  expect(computeDropdownPosition(at(280, 600), menu, window)).toEqual({ right: 10, bottom: 106 })
  expect(computeDropdownPosition(at(280, 500), longList, window)).toEqual({ right: 10, bottom: 206, maxHeight: 494 })
  // On a small phone, a list that is aligned on the left would come too near to the right edge of
  // the window, so it is moved.
  const smallWindow = { width: 320, height: 640 }
  // The opener ends at 310, which is less than 300 + 40, so the left edges are aligned. The
  // largest possible left is 320 - 300 - 6 = 14.
  expect(computeDropdownPosition(at(250, 100, 60), { width: 300, height: 132 }, smallWindow)).toEqual({
    left: 14,
    top: 146,
  })
  expect(computeDropdownPosition(at(10, 100, 60), { width: 308, height: 132 }, smallWindow)).toEqual({
    left: 6,
    top: 146,
  })
  // There is equally little space above and below the opener, so the list stays where it is.
  expect(computeDropdownPosition(at(280, 330), longList, window)).toBeUndefined()

  expect(computeSelectorPosition(at(10, 100), menu, window)).toEqual({
    left: 10,
    top: 144,
    minWidth: 100,
    maxHeight: 240,
  })
  expect(computeSelectorPosition(at(280, 500), longList, window)).toMatchObject({
    left: 186,
    bottom: 204,
    maxHeight: 240,
  })
  // Neither the 136 px below nor the 116 px above can hold 240 px. The limit of the larger side
  // replaces the usual maximum.
  expect(computeSelectorPosition(at(10, 120), longList, { width: 390, height: 300 })).toMatchObject({
    top: 164,
    maxHeight: 136,
  })
})

test('a tip and its arrow are centred on the anchor, but stay inside the window', () => {
  expect(computeTipLayout(at(100, 0), 120, 390, 4)).toEqual({ arrow: 142, margin: 86 })
  expect(computeTipLayout(at(5, 0, 10), 120, 390, 4)).toEqual({ arrow: 16, margin: 0 })
  // The centre is 380, so the centred margin would be 380 - 60 - 4 = 316. It is cut to 390 - 120 -
  // 8 = 262.
  expect(computeTipLayout(at(370, 0, 20), 120, 390, 4)).toEqual({ arrow: 372, margin: 262 })
})

test('a floating toolbar stays near the wanted position, inside the chart and beside other toolbars', () => {
  const chart = { width: 390, height: 640 }
  const toolbar = { width: 318, height: 46 }
  const verticalToolbar = at(10, 100, 46, 400)
  const horizontalToolbar = at(10, 204, 370, 46)
  expect(findFreePosition({ left: 10, top: 150 }, toolbar, chart, [])).toEqual({ left: 10, top: 150 })
  expect(findFreePosition({ left: 300, top: 900 }, toolbar, chart, [])).toEqual({ left: 72, top: 594 })
  // Moving right to 56 + 8 = 64 is a way of 54 px, moving up to 46 one of 104 px.
  expect(findFreePosition({ left: 10, top: 150 }, toolbar, chart, [verticalToolbar])).toEqual({ left: 64, top: 150 })
  expect(findFreePosition({ left: 10, top: 180 }, toolbar, chart, [horizontalToolbar])).toEqual({ left: 10, top: 150 })
  expect(findFreePosition({ left: 10, top: 240 }, toolbar, chart, [horizontalToolbar])).toEqual({ left: 10, top: 258 })
  // There is no space between the two other toolbars.
  expect(findFreePosition({ left: 10, top: 170 }, toolbar, chart, [horizontalToolbar, at(10, 112, 370, 46)])).toEqual({
    left: 10,
    top: 258,
  })
  expect(findFreePosition({ left: 10, top: 20 }, toolbar, { width: 390, height: 60 }, [at(0, 0, 390, 60)])).toEqual({
    left: 10,
    top: 14,
  })
  // The toolbar avoids the handle of a drawing. The second area leaves no space, so the toolbar covers it.
  const handle = at(50, 170, 26, 26)
  expect(findFreePosition({ left: 10, top: 150 }, toolbar, chart, [], [handle, at(0, 30, 390, 600)])).toEqual({
    left: 10,
    top: 116,
  })
  expect(findFreePosition({ left: 10, top: 150 }, toolbar, chart, [], [handle])).toEqual({ left: 10, top: 116 })
  // The handle is given up before the toolbar: at top 0 the toolbar ends at 46, above the other
  // one at 60, but covers the handle.
  expect(
    findFreePosition({ left: 10, top: 0 }, toolbar, { width: 390, height: 110 }, [at(0, 60, 390, 46)], [at(50, 0)]),
  ).toEqual({
    left: 10,
    top: 0,
  })
})
