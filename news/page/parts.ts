/**
 * The parts of a page stand for themselves: what a broken record cannot fill is left out, and the rest is shown. Both
 * renderers build their blocks through this, and the blocks their entries.
 */

export function standAlone<Part>(build: () => Part): Part | undefined {
  try {
    return build()
  } catch (failure) {
    console.warn('A part of the page is left out', failure)
    return undefined
  }
}

/** One part for each entry that can be shown. */
export function partsFrom<Entry, Part>(
  entries: readonly Entry[] | null | undefined,
  build: (entry: Entry) => Part | undefined,
): Part[] {
  if (!Array.isArray(entries)) return []
  return entries.map((entry) => standAlone(() => build(entry))).filter((part) => part !== undefined)
}
