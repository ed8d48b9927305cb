/** The maximum size of a new image on the chart in px. It leaves most of the candles visible. */
const maxSize = { width: 180, height: 120 }

/** Returns the size of a new image on the chart, with the proportions of the original. */
export function fitPicture(naturalWidth: number, naturalHeight: number) {
  const ratio = naturalWidth / naturalHeight
  const height = Math.min(naturalHeight, maxSize.height, maxSize.width / ratio)
  return { width: height * ratio, height, ratio }
}
