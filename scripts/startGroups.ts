/**
 * Divides the modules that the page needs at its start into several scripts, which the browser compiles in parallel.
 * The first one, `environment`, is small and runs while the others load. Modules that are only reached by an `import()`
 * aren't in these scripts.
 */
import type { Rolldown } from 'vite'

type ModuleGraph = Parameters<Exclude<Rolldown.CodeSplittingGroup['name'], string>>[1]

const modulePatterns = {
  environment:
    /h5_chart\/(chartRows|database|debugConsole|env|hostCalls|language|pageAddress|settings|storageBackup|storageRestored)\.ts/,
  vue: /node_modules\/(@vue|vue|pinia)\//,
  libraries: /node_modules/,
  engine: /h5_chart\/webchart/,
  page: /h5_chart\/app/,
}

/** Whether the page's first file imports this module: directly or through other modules, but not by an `import()`. */
function isStartModule(moduleId: string, graph: ModuleGraph, visited = new Set<string>()): boolean {
  if (visited.has(moduleId)) return false
  visited.add(moduleId)
  const info = graph.getModuleInfo(moduleId)
  return info?.isEntry || (info?.importers.some((importer) => isStartModule(importer, graph, visited)) ?? false)
}

/** The groups for the bundler. `name` returns null for a module that isn't needed at the start. */
export const startGroups = Object.entries(modulePatterns).map(([name, test]) => ({
  debugName: name,
  test,
  name: (moduleId: string, graph: ModuleGraph) => (isStartModule(moduleId, graph) ? name : null),
}))
