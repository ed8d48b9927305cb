/*
 * Checks that images shrink to fit 180 × 120 px with their proportions, and that small ones aren't
 * enlarged.
 */
import { expect, test } from 'vitest'
import { fitPicture } from './fitPicture'

test.each([
  [300, 600, 60, 120],
  [1000, 200, 180, 36],
  [100, 100, 100, 100],
  [400, 130, 180, 58.5],
])('a new image of %d × %d px has %d × %d px on the chart', (naturalWidth, naturalHeight, width, height) => {
  // 400 × 130 is limited by its width: 180 × 130 / 400 = 58.5.
  const fitted = fitPicture(naturalWidth, naturalHeight)
  expect(fitted.width).toBeCloseTo(width)
  expect(fitted.height).toBeCloseTo(height)
})
