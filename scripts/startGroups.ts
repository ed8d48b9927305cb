/**
 * Divides what the page starts with into several scripts, which the browser compiles side by side. The first is small: it
 * runs while the others arrive. What only an `import()` reaches stays out of them.
 */
import type { Rolldown } from 'vite'

type ModuleGraph = Parameters<Exclude<Rolldown.CodeSplittingGroup['name'], string>>[1]

const folders = {
  environment:
    /h5_chart\/(chartRows|database|debugConsole|env|hostCalls|language|pageAddress|settings|storageBackup|storageRestored)\.ts/,
  vue: /node_modules\/(@vue|vue|pinia)\//,
  libraries: /node_modules/,
  engine: /h5_chart\/webchart/,
  page: /h5_chart\/app/,
}

/** Whether the page's first file imports this one, itself or through others. */
function isInStart(id: string, graph: ModuleGraph, seen = new Set<string>()): boolean {
  if (seen.has(id)) return false
  seen.add(id)
  const file = graph.getModuleInfo(id)
  return file?.isEntry || (file?.importers.some((importer) => isInStart(importer, graph, seen)) ?? false)
}

export const startGroups = Object.entries(folders).map(([name, test]) => ({
  debugName: name,
  test,
  name: (id: string, graph: ModuleGraph) => (isInStart(id, graph) ? name : null),
}))
