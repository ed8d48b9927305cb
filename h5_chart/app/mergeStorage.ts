/**
 * A slow database tells what the local storage had lost when the page has already stored something without it. An entry that
 * nobody has written since comes back as it was, of a record each field.
 */
import type { Join } from '../storageBackup'
import { joinTexts } from './storage'
import { joinFavourites } from './stores/favouriteChanges'

export const joinStorage: Join = (ended, now, before) => {
  const written = Object.keys(before).map((key) => [key, joinTexts(ended[key], now[key], before[key])])
  return {
    ...ended,
    ...Object.fromEntries(written),
    ...joinFavourites(ended, now, before),
  }
}
