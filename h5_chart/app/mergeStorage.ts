/**
 * Merges the backup of the local storage with changes that were made before the backup was loaded. Entries without such
 * changes are restored. Changed records are merged field by field, and other changed entries stay as they are.
 */
import type { StorageMerger } from '../storageBackup'
import { mergeTexts } from './storage'
import { mergeFavourites } from './stores/favouriteChanges'

export const mergeStorage: StorageMerger = (backup, current, original) => {
  const merged = { ...backup }
  for (const key of Object.keys(original)) merged[key] = mergeTexts(backup[key], current[key], original[key])
  return { ...merged, ...mergeFavourites(backup, current, original) }
}
