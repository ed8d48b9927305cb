/**
 * Dates and amounts as screens show them. In Arabic they mix words and figures, and would stand in another order wherever the
 * text around them runs the other way. Marks for direction, which the page, toasts and the canvas obey, hold them together.
 */
import { fromLeft, fromRight } from '../../webchart/engine'
import { language } from '../locales/translator'
import { monthNames } from './datePatterns'
import { formatDate, formatRelativeTime, formatTimeAgo } from './dates'

/** With the blank behind it: pictures of a page are painted word by word, and a mark at a letter would cut its word. */
const arabicMonth = new RegExp(`(?:${monthNames.ar?.join('|')}) ?`)

/** Arabic dates run as on the chart's time axis: the day stands right, where reading begins, and the clock left. */
const dateInOrder = (text: string): string =>
  language.value === 'ar' && arabicMonth.test(text) ? fromLeft(text.replace(arabicMonth, '$&\u200E')) : text

const inOrder =
  <Given extends unknown[]>(write: (...given: Given) => string) =>
  (...given: Given): string =>
    dateInOrder(write(...given))

export const dateText = inOrder(formatDate)
export const relativeTimeText = inOrder(formatRelativeTime)
export const timeAgoText = inOrder(formatTimeAgo)

/** An amount with its words: Arabic ones follow to the left of the figure, whose sign stays at its left. */
export const amountInOrder = (text: string): string =>
  language.value === 'ar' ? fromRight(text.replace(/^[^ ]+/, fromLeft)) : text
