/** The price range of the mini chart. */

/**
 * Prices that differ by a few units of their last decimals would look like a cliff or a flat line in a rounded range;
 * they get exactly their own. Null leaves the range to the chart.
 */
export function exactRange(min: number, max: number, precision: number): [number, number] | null {
  if (precision === 0) return [min, max]
  const decimals = (price: number) => price.toFixed(precision).split('.')[1]!
  const [low, high] = [decimals(min), decimals(max)]
  const head = Math.max(0, precision - 3)
  const close =
    low.slice(0, head) === high.slice(0, head) && Math.abs(Number(high.slice(head)) - Number(low.slice(head))) <= 6
  return precision >= 7 || close ? [Number((min - 10 ** -precision).toFixed(precision)), max] : null
}

/** A range of whole steps around the prices, three of them or a little more. */
export function roundedRange(min: number, max: number): [number, number] {
  const rough = (max - min) / 3 || Math.abs(max) / 100 || 1
  const unit = 10 ** Math.floor(Math.log10(rough))
  const step = unit * ([1, 2, 3, 5].find((factor) => factor * unit >= rough) ?? 10)
  return [Math.floor(min / step) * step, Math.ceil(max / step) * step]
}
