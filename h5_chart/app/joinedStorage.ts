/**
 * A slow database tells what the local storage had lost when the page has already stored something without it. An entry that
 * nobody has written since comes back as it was, of a record each field.
 */
import type { Join } from '../lastChanges'
import { isPlainRecord, readText } from './storage'
import { joinFavourites } from './stores/favouriteChanges'

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

function joinEntry(ended?: string, now?: string, before?: string): string | undefined {
  const [last, own, old] = [ended, now, before].map((text) => readText(text))
  if (!isPlainRecord(last) || !isPlainRecord(own)) return now
  const known = isPlainRecord(old) ? old : {}
  const fields = Object.keys({ ...last, ...own })
  const joined = fields.map((field) => [field, (isSame(own[field], known[field]) ? last : own)[field]])
  return JSON.stringify(Object.fromEntries(joined))
}

export const joinStorage: Join = (ended, now, before) => {
  const written = Object.keys(before).map((key) => [key, joinEntry(ended[key], now[key], before[key])])
  return {
    ...ended,
    ...Object.fromEntries(written),
    ...joinFavourites(ended, now, before),
  }
}
