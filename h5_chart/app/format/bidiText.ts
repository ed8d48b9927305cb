/**
 * Formats dates and amounts so that their parts keep their order within any text. Arabic dates and amounts mix words
 * and numbers, and the text around them could change the order. Direction marks prevent this. They work in HTML, in
 * toasts and on the canvas.
 */
import { embedLtr, embedRtl } from '../../webchart/engine'
import { language } from '../locales/translator'
import { monthNames } from './datePatterns'
import { formatDate, formatRelativeTime, formatTimeAgo } from './dates'

/**
 * Matches an Arabic month with the space after it. The direction mark must follow the space: images of the page are
 * painted word by word, and a mark next to a letter would split the word.
 */
const arabicMonth = new RegExp(`(?:${monthNames.ar?.join('|')}) ?`)

/**
 * Keeps the parts of an Arabic date in order: the day on the right and the clock time on the left, as
 * on the chart's time axis.
 */
const fixDateOrder = (text: string): string =>
  language.value === 'ar' && arabicMonth.test(text) ? embedLtr(text.replace(arabicMonth, '$&\u200E')) : text

const withFixedOrder =
  <Values extends unknown[]>(format: (...values: Values) => string) =>
  (...values: Values): string =>
    fixDateOrder(format(...values))

export const dateText = withFixedOrder(formatDate)
export const relativeTimeText = withFixedOrder(formatRelativeTime)
export const timeAgoText = withFixedOrder(formatTimeAgo)

/**
 * Keeps the parts of an amount in order. In Arabic, words such as "thousand" and "USD" are on the left of the number,
 * and a plus or minus sign is directly on the left of the digits.
 */
export const addDirectionMarks = (text: string): string =>
  language.value === 'ar' ? embedRtl(text.replace(/^[^ ]+/, embedLtr)) : text
