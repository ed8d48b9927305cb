/**
 * Starts to restore lost changes of the local storage, and to load the keys of saved charts. Runs early, while the
 * page's other scripts load.
 */
import { preloadRowKeys } from './chartRows'
import { startRestore } from './storageBackup'

preloadRowKeys()
export const storageRestored = startRestore()
