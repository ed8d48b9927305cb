/** The ground on which a colour shows its opacity. Old web views drop all of it when one colour has two places. */
const checker = (size: number) =>
  `conic-gradient(#c9ccd2 25%, #fff 0, #fff 50%, #c9ccd2 0, #c9ccd2 75%, #fff 0) 0 0 / ${size}px ${size}px`

const rainbow = 'linear-gradient(to right, #871ef9, #09c8e9, #30e081, #7bf514, #e0e900, red)'

export const swatchGround = (colour: string): string =>
  `${colour === 'multiple' ? rainbow : `linear-gradient(${colour}, ${colour})`}, ${checker(10)}`

/** From clear to full, for the slider of opacity. */
export const opacityGround = (colour: string, isRtl: boolean): string =>
  `linear-gradient(to ${isRtl ? 'left' : 'right'}, transparent, ${colour}), ${checker(8)}`
