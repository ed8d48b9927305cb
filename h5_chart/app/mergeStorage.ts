/**
 * Merges the backup of the local storage with changes that were made before the backup was loaded. Entries without such
 * changes are restored. Changed records are merged field by field, and other changed entries stay as they are.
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
