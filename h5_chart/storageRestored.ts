/** The first step of the page: it asks for what its storage has lost, and for its charts, while its other scripts arrive. */
import { askEarly } from './chartRows'
import { restoreChanges } from './storageBackup'

askEarly()
export const storageRestored = restoreChanges()
