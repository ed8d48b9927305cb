/**
 * Merges the backup of the local storage with changes that this page has made before the backup was loaded. Entries
 * that the page hasn't changed are restored. Changed entries are merged field by field.
 */
import type { StorageMerger } from '../storageBackup'
import { mergeTexts } from './storage'
import { mergeFavourites } from './stores/favouriteChanges'

export const mergeStorage: StorageMerger = (backup, current, original) => {
  const mergedEntries = Object.keys(original).map((key) => [key, mergeTexts(backup[key], current[key], original[key])])
  return {
    ...backup,
    ...Object.fromEntries(mergedEntries),
    ...mergeFavourites(backup, current, original),
  }
}
