/** What may be typed into an indicator's parameters and levels, and what is kept of it. */

const limit = 999_999_999

/** At each keystroke. Only what may be negative takes a minus. */
export function cleanParameter(least: number, typed: string): string {
  const text = least < 0 ? typed : typed.replace(/-/g, '')
  return Math.abs(Number(text)) > limit ? String(Math.sign(Number(text)) * limit) : text
}

/** When the field is left: what is no value gives way to the one that the sheet opened with. */
export function settleParameter(least: number, text: string, opening: string): string {
  const isValue = text.trim() !== '' && Number.isFinite(Number(text)) && Number(text) >= least
  return isValue ? text.trim() : opening
}

/** At each keystroke: digits, one point, a minus in front, and as many decimals as the price has. They are cut, not rounded. */
export function cleanLevel(text: string, decimals: number): string {
  const [whole, ...rest] = text.replace(/[^\d.-]|(?!^)-/g, '').split('.')
  if (rest.length === 0) return whole
  return `${whole || '0'}.${rest.join('').slice(0, decimals)}`
}

/** When the field is left. */
export const settleLevel = (text: string, decimals: number): string =>
  text === '' || Number.isNaN(Number(text)) ? (0).toFixed(decimals) : text
