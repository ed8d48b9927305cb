import { expect, test } from 'vitest'
import { freePlace, placeDropdown, placeSelector, placeTip } from './popupPosition'

const window = { width: 390, height: 700 }
const at = (left: number, top: number, width = 100, height = 40) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})

test('a list opens where it fits, and takes the larger side when it fits nowhere', () => {
  const menu = { width: 200, height: 160 }
  const long = { width: 200, height: 900 }
  expect(placeDropdown(at(10, 100), menu, window)).toEqual({ left: 10, top: 146 })
  expect(placeDropdown(at(280, 600), menu, window)).toEqual({ right: 10, bottom: 106 })
  expect(placeDropdown(at(280, 500), long, window)).toEqual({ right: 10, bottom: 206, maxHeight: 494 })
  // On a small phone it would leave the window on either side.
  const small = { width: 320, height: 640 }
  expect(placeDropdown(at(250, 100, 60), { width: 300, height: 132 }, small)).toEqual({ left: 14, top: 146 })
  expect(placeDropdown(at(10, 100, 60), { width: 308, height: 132 }, small)).toEqual({ left: 6, top: 146 })
  // Both sides alike, and too small: it stays where it is.
  expect(placeDropdown(at(280, 330), long, window)).toBeUndefined()

  expect(placeSelector(at(10, 100), menu, window)).toEqual({ left: 10, top: 144, minWidth: 100, maxHeight: 240 })
  expect(placeSelector(at(280, 500), long, window)).toMatchObject({ left: 186, bottom: 204, maxHeight: 240 })
  expect(placeSelector(at(10, 120), long, { width: 390, height: 300 })).toMatchObject({ top: 164, maxHeight: 136 })
})

test('a tip points at the middle of its anchor and stays inside the window', () => {
  expect(placeTip(at(100, 0), 120, 390, 4)).toEqual({ arrow: 142, margin: 86 })
  expect(placeTip(at(5, 0, 10), 120, 390, 4)).toEqual({ arrow: 16, margin: 0 })
  expect(placeTip(at(370, 0, 20), 120, 390, 4)).toEqual({ arrow: 372, margin: 262 })
})

test('a holder stands where it is wanted, inside its area and beside the others', () => {
  const area = { width: 390, height: 640 }
  const bar = { width: 318, height: 46 }
  const column = at(10, 100, 46, 400)
  const row = at(10, 204, 370, 46)
  expect(freePlace({ left: 10, top: 150 }, bar, area, [])).toEqual({ left: 10, top: 150 })
  expect(freePlace({ left: 300, top: 900 }, bar, area, [])).toEqual({ left: 72, top: 594 })
  expect(freePlace({ left: 10, top: 150 }, bar, area, [column])).toEqual({ left: 64, top: 150 })
  expect(freePlace({ left: 10, top: 180 }, bar, area, [row])).toEqual({ left: 10, top: 150 })
  expect(freePlace({ left: 10, top: 240 }, bar, area, [row])).toEqual({ left: 10, top: 258 })
  // Between the two there is no room.
  expect(freePlace({ left: 10, top: 170 }, bar, area, [row, at(10, 112, 370, 46)])).toEqual({ left: 10, top: 258 })
  expect(freePlace({ left: 10, top: 20 }, bar, { width: 390, height: 60 }, [at(0, 0, 390, 60)])).toEqual({
    left: 10,
    top: 14,
  })
  // Handles of a drawing make it move, but not onto another holder; words that leave no room are covered.
  const handle = at(50, 170, 26, 26)
  expect(freePlace({ left: 10, top: 150 }, bar, area, [], [handle, at(0, 30, 390, 600)])).toEqual({
    left: 10,
    top: 116,
  })
  expect(freePlace({ left: 10, top: 150 }, bar, area, [], [handle])).toEqual({ left: 10, top: 116 })
  expect(freePlace({ left: 10, top: 0 }, bar, { width: 390, height: 110 }, [at(0, 60, 390, 46)], [at(50, 0)])).toEqual({
    left: 10,
    top: 0,
  })
})
