/*
 * Checks the exact results of the colour helpers for hex, `rgb()` and unsupported input, mostly as
 * tables of input and expected output, so a change in spacing, rounding or letter case of a result
 * fails here.
 */
import { expect, it, vi } from 'vitest'
import {
  colorFrom16toRgba,
  getFillColorByLineColor,
  getPlaceholderColour,
  getVisibleLineColour,
  webchart_getColorOpacity,
  webchartAllColorChangeToRgba,
} from './colours'

// The default of 27 % gives 0.27 × 255 = 68.85, rounded to 69, which is 45 in hexadecimal.
it.each([
  ['#26A69A', undefined, '#26A69A45'],
  ['#26A69Aff', 20, '#26A69A33'],
  ['#26A69A', 70, '#26A69Ab3'],
  ['rgb(1, 2, 3)', 100, 'rgba(1, 2, 3, 1)'],
  ['rgba(1,2,3,0.9)', 15, 'rgba(1, 2, 3, 0.15)'],
  ['red', 27, undefined],
])('the fill colour for the line colour %s with an opacity of %s %% is %s', (color, alpha, fill) => {
  expect(getFillColorByLineColor(color, alpha)).toBe(fill)
})

it('converts hex and rgb() colours to rgba() strings or channels, and reports unsupported colours', () => {
  expect(colorFrom16toRgba('#abc', 0.5)).toBe('rgba(170, 187, 204, 0.5)')
  expect(colorFrom16toRgba('#11223380')).toBe('rgba(17, 34, 51, 1)')
  expect(colorFrom16toRgba('rgba(10, 20, 30, 0.8)', 0.3)).toBe('rgba(10, 20, 30, 0.3)')
  expect(colorFrom16toRgba('#26A69A', 1, true)).toEqual([38, 166, 154])
  // The mock keeps the expected error out of the test output and records its arguments.
  const logError = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(colorFrom16toRgba('red', 1, true)).toBe('')
  expect(logError).toHaveBeenCalledWith('Unsupported color format:', 'red')
})

// A single opacity digit is divided by 15, a pair by 255, so `8` and `88` mean the same.
it.each([
  ['rgba(1,2,3,.5)', 0.5],
  ['RGBA(1, 2, 3, 1)', 1],
  ['#11223380', 128 / 255],
  ['#fff8', 8 / 15],
  ['hsla(120, 50%, 50%, 0.25)', 0.25],
  ['#ffffff', 1],
  ['hsl(120, 50%, 50%)', 1],
])('reads the opacity of the colour %s', (color, opacity) => {
  expect(webchart_getColorOpacity(color)).toBe(opacity)
})

it('reads the channels of hex, rgb() and rgba() colours', () => {
  expect(webchartAllColorChangeToRgba('#FBDC1B44', true)).toBe('rgba(251,220,27,0.27)')
  expect(webchartAllColorChangeToRgba('rgb(0, 0, 0)', true)).toBe('rgba(0,0,0,1)')
  expect(webchartAllColorChangeToRgba('rgba(0, 0, 0, 0.5)', true)).toBe('rgba(0,0,0,0.50)')
  expect(webchartAllColorChangeToRgba('rgba(1, 2, 3, 0.456)')).toEqual({ r: 1, g: 2, b: 3, a: '0.46' })
  // Six characters fit neither accepted hex length. `toEqual` ignores the undefined `r`, `g` and
  // `b`.
  expect(webchartAllColorChangeToRgba('#12345')).toEqual({ a: 1 })
})

it.each([
  ['#1F2533', '#1F253374'],
  ['#01e0af44', '#01e0af74'],
  ['rgb(1, 2, 3)', 'rgba(1, 2, 3, 0.45)'],
  ['#abc', '#abc'],
  ['red', 'red'],
])('the placeholder of a text with the colour %s has the colour %s', (colour, placeholder) => {
  expect(getPlaceholderColour(colour)).toBe(placeholder)
})

// Only the leading `#000000` is swapped, so the opacity digits `a5` survive. `#111214` has a
// luminance of about 0.07, below the 0.5 limit for dark backgrounds.
it.each([
  ['#111214', '#000000a5', '#ffffffa5'],
  ['#ffffff', '#000000a5', '#000000a5'],
  ['#111214', '#f23645', '#f23645'],
])('on the background %s, a line with the colour %s is painted in %s', (background, colour, visibleColour) => {
  expect(getVisibleLineColour(background, colour)).toBe(visibleColour)
})
