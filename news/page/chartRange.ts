/** Calculates the price range that the chart on the opinion card shows. */

/**
 * Returns a tight range around prices whose decimals are nearly equal, because they would look like a flat line in a
 * rounded range. Doesn't compare the digits before the decimal point. Also returns a tight range for prices without
 * decimals, or with seven or more. Otherwise returns null: use `roundedRange` then.
 */
export function tightRange(min: number, max: number, precision: number): [number, number] | null {
  if (precision === 0) return [min, max]
  const decimalDigits = (price: number) => price.toFixed(precision).split('.')[1]!
  const [lowDigits, highDigits] = [decimalDigits(min), decimalDigits(max)]
  const leadingCount = Math.max(0, precision - 3)
  const areNearlyEqual =
    lowDigits.slice(0, leadingCount) === highDigits.slice(0, leadingCount) &&
    Math.abs(Number(highDigits.slice(leadingCount)) - Number(lowDigits.slice(leadingCount))) <= 6
  return precision >= 7 || areNearlyEqual ? [Number((min - 10 ** -precision).toFixed(precision)), max] : null
}

/** Extends the range to multiples of a round step, so that it has about three steps. */
export function roundedRange(min: number, max: number): [number, number] {
  const minStep = (max - min) / 3 || Math.abs(max) / 100 || 1
  const unit = 10 ** Math.floor(Math.log10(minStep))
  const step = unit * ([1, 2, 3, 5].find((factor) => factor * unit >= minStep) ?? 10)
  return [Math.floor(min / step) * step, Math.ceil(max / step) * step]
}
