/** Reads the figures that users type and paste, as half the world writes them: the right one, or none. */

/** Digits in threes, parted by one and the same sign, and decimals behind another one. */
const inThrees = /^(-?[1-9]\d{0,2}(?:([\s'’,.])\d{3}(?:\2\d{3})*))((?!\2)[.,]\d+)?$/

/**
 * "2,741.50", "2.741,50" and "2 741,50" are one figure. "2,741" may be either of two, and stays. So does "1.234.567": each of its
 * points may have been a comma until it was typed (`widgets/numberFields.ts`).
 */
function readSigns(text: string): string {
  const [, whole, sign, decimals = ''] = inThrees.exec(text) ?? []
  if (whole === undefined) return text.replace(/^([^.,]*),([^.,]*)$/, '$1.$2')
  const groups = whole.split(sign)
  const isSure = decimals !== '' || (groups.length > 2 && sign !== '.') || !/[.,]/.test(sign)
  return isSure ? groups.join('') + decimals.replace(',', '.') : text
}

/** Arabic keypads have digits of their own, and Japanese ones wide signs. Each becomes one sign: what stands behind it stays there. */
export const plainSigns = (text: string): string =>
  text
    .replace(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/٬/g, "'")
    .replace('、', ',')
    .replace(/[٫。]/, '.')
    .replace(/^[ー−]/, '-')

/** Half the world's keypads have a comma in the place of the point. */
export const plainFigure = (text: string): string => readSigns(plainSigns(text.trim()))

/**
 * "2.741" may have meant thousands, also where a field has made a point of its comma: of the two, it is the one nearer to what stood
 * there before.
 */
export function nearerFigure(text: string, before: number): string {
  const isFar = Math.abs(before) > Math.abs(Number(text)) * Math.sqrt(1000)
  return isFar && /^-?[1-9]\d{0,2}\.\d{3}$/.test(text) ? text.replace('.', '') : text
}

/** The digits of a whole number; none where a point, a comma or a blank stands between them. */
export function wholeFigure(text: string): string {
  const figure = plainFigure(text)
  return /\d[\s.,]+\d/.test(figure) ? '' : figure.replace(/\D/g, '')
}

/** Without other signs, and with the first of its points alone. */
function cleanFigure(text: string): number {
  const [whole, ...decimals] = text.replace(/[^\d.-]/g, '').split('.')
  return Number(`${whole}.${decimals.join('')}`)
}

/**
 * Whether a field may clean what was entered: that takes off what is too much, but makes no other figure. Of a pasted "1.5" a field for
 * whole numbers would make 15. And what begins like "1.234.567" may be parted into thousands, of which a field with two decimals has
 * cut the last digit.
 */
export function staysFigure(text: string, cleaned: string): boolean {
  if (/\d[^\d.]+\d|^\D*[1-9]\d{0,2}\.\d{2,3}\./.test(text)) return false
  const [figure, kept] = [cleanFigure(text), Number(cleaned)]
  return Number.isNaN(figure) || (figure * kept >= 0 && Math.abs(kept) <= Math.abs(figure))
}
