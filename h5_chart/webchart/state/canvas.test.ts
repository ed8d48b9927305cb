/*
 * Checks that a canvas gets whole device pixels and a matching scale, and that repeating a size
 * changes nothing.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { webchartSetCanvasPixelRatio } from './canvas'

afterEach(() => vi.unstubAllGlobals())

// At ratio 2, 100.4 px become 200.8, rounded to 201. Ratios below 1 are raised to 1, so 0.5 gives
// 100 × 50 unscaled.
test.each([
  [2, [201, 100], 2],
  [0.5, [100, 50], 1],
])('at the pixel ratio %s, a canvas of 100.4 × 50 px has %j device pixels', (ratio, size, scale) => {
  vi.stubGlobal('devicePixelRatio', ratio)
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')!
  webchartSetCanvasPixelRatio(canvas, { width: 100.4, height: 50 })
  expect([[canvas.width, canvas.height], context.getTransform().a]).toEqual([size, scale])
  // Setting the same size again must neither clear the picture nor scale the context twice.
  context.fillRect(0, 0, 5, 5)
  webchartSetCanvasPixelRatio(canvas, { width: 100.4, height: 50 })
  expect([context.getImageData(1, 1, 1, 1).data[3], context.getTransform().a]).toEqual([255, scale])
})
