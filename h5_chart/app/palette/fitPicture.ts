/** The size that a picture has on the chart at first: small enough to leave the candles in view. px. */
const most = { width: 180, height: 120 }

export function fitPicture(naturalWidth: number, naturalHeight: number) {
  const ratio = naturalWidth / naturalHeight
  const height = Math.min(naturalHeight, most.height, most.width / ratio)
  return { width: height * ratio, height, ratio }
}
