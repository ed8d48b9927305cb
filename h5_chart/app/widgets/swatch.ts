/**
 * The checkerboard behind a colour, which makes its opacity visible. Each colour of the gradient has a single position,
 * because old web views ignore the whole background otherwise.
 */
const checkerboard = (size: number) =>
  `conic-gradient(#c9ccd2 25%, #fff 0, #fff 50%, #c9ccd2 0, #c9ccd2 75%, #fff 0) 0 0 / ${size}px ${size}px`

const rainbow = 'linear-gradient(to right, #871ef9, #09c8e9, #30e081, #7bf514, #e0e900, red)'

export const swatchBackground = (colour: string): string =>
  `${colour === 'multiple' ? rainbow : `linear-gradient(${colour}, ${colour})`}, ${checkerboard(10)}`

/** The background of the opacity slider: from transparent to the full colour. */
export const opacityBackground = (colour: string, isRtl: boolean): string =>
  `linear-gradient(to ${isRtl ? 'left' : 'right'}, transparent, ${colour}), ${checkerboard(8)}`
