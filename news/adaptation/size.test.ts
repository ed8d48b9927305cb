/*
 * Checks the root font size for a design that is 320 px wide and has a font size of 8 px.
 */
import { expect, test } from 'vitest'
import { rootFontSize } from './size'

// The smaller scale wins: 640 × 568 has the scales 2 and 1, which gives 8 px. Without a design
// height, only 2 counts, which gives 16 px.
test.each([
  [320, 568, 568, 8],
  [375, 667, 568, 9.375],
  [414, 896, 568, 10.35],
  [640, 568, 568, 8],
  [640, 568, 0, 16],
])(
  'the root font size fits a window of %i × %i px and a design height of %i px',
  (width, height, designHeight, size) => {
    expect(rootFontSize({ width, height }, { width: 320, height: designHeight }, 8)).toBe(size)
  },
)
