/**
 * The colours in the grid of the colour picker, ten in a row: greys, full colours, then shades of
 * these from light to dark.
 */
export const palette: readonly string[] = `
  ffffff e2e2e2 cccccc 9a9a9a 7f7f7f 666666 4c4c4c 333333 191919 000000
  f44336 ff9800 ffeb3b 4caf50 009688 00bcd4 2864ff 673ab7 9c27b0 e91e63
  ffcdd2 ffe0b2 ffe7ba c8e6c9 b2dfdb b2ebf2 bbdbfb d1c4e9 e1bee7 f8bbd0
  ef9a9a ffcc80 fff59d a5d6a7 80cbc4 80deea 90bff9 b39ddb ce93d8 f48fb1
  e57373 ffb74d fff176 81c784 4db6ac 4dd0e1 5c9cf6 9575cd ba68c8 f06292
  ef5350 ffa726 ffee58 66bb6a 26a69a 26c6da 3279f5 8057c2 ab47bc ec407a
  d32f2f f55100 fbc02d 388e3c 00796b 0097a7 1849cd 512da8 7b1fa2 c2185b
  b71c1c e65100 f57f17 1b5e20 004d40 006064 0d3199 311b92 4a148c 880e4f
`
  .trim()
  .split(/\s+/)
  .map((digits) => `#${digits}`)
