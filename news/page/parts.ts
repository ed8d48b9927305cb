/**
 * Builds the parts of a page independently of each other: if a broken record makes one part fail, only this part is
 * missing.
 * Used for the blocks of both pages, and for the entries of a block.
 */

/** Returns the result of `build`. If `build` fails, logs the error and returns undefined. */
export function tryBuild<Part>(build: () => Part): Part | undefined {
  try {
    return build()
  } catch (failure) {
    console.warn('A part of the page is left out', failure)
    return undefined
  }
}

/** Builds a part for each entry, and leaves out the entries that fail. */
export function buildParts<Entry, Part>(
  entries: readonly Entry[] | null | undefined,
  build: (entry: Entry) => Part | undefined,
): Part[] {
  if (!Array.isArray(entries)) return []
  return entries.map((entry) => tryBuild(() => build(entry))).filter((part) => part !== undefined)
}
