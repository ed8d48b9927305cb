/** The first step of the page: it asks for what its storage has lost while its other scripts arrive. */
import { restoreChanges } from './lastChanges'

export const storageRestored = restoreChanges()
