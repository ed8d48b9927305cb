/*
 * Checks the widths that the lookup returns for single zoom levels, and the order of the slot
 * widths in the whole table.
 */
import { expect, test } from 'vitest'
import { webchart_getkLineWidth_by_rateLevel, webchart_rateLevel_range } from './zoomLevels'

// Level 35 has a slot of 9 + 2 × 1.9 = 12.8 px. The last rows test unusual input: 95 gets the
// widths of level 90, -3 those of level 0, and 20.7 those of level 20, as a number or as text.
test.each([
  [0, 1, 0, 1],
  [10, 1, 1, 3],
  [18, 5, 1, 7],
  [20, 5, 1.2, 7.4],
  [35, 9, 1.9, 12.8],
  [50, 11.5, 2.9, 17.3],
  [51, 13, 3, 19],
  [52, 13.5, 3, 19.5],
  [88, 49.5, 12, 73.5],
  [90, 51, 13, 77],
  [95, 51, 13, 77],
  [-3, 1, 0, 1],
  [20.7, 5, 1.2, 7.4],
  ['20.7', 5, 1.2, 7.4],
])('zoom level %s has a body of %s px, a margin of %s px and a slot of %s px', (level, wItemRect, space, wItem) => {
  expect(webchart_getkLineWidth_by_rateLevel(level)).toMatchObject({ wItemRect, space, wItem })
})

test('bars never become narrower with a higher zoom level', () => {
  const widths = webchart_rateLevel_range.map((level) => level.wItem)
  // Sorts a copy, because `sort` changes its array and would otherwise compare the list with
  // itself. Equal widths would pass.
  expect([...widths].sort((a, b) => a - b)).toEqual(widths)
})
