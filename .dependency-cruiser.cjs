/**
 * Rules for imports, which `npm run check` applies. The engine and the page consist of layers. Each layer is a folder,
 * and may only import from the layers before it in these lists.
 */
const engineLayers = [
  'vocabulary',
  'state',
  'time',
  'bars',
  'axes',
  'paint',
  'objects',
  'render',
  'history',
  'panels',
  'live',
  'replay',
  'profiles',
  'kline',
  'index',
  'tools',
  'input',
]
/** The layers of the page. Types may come from later layers, and an `import()` may load code from them. */
const pageLayers = [
  'locales',
  'format',
  'tables',
  'host',
  'net',
  'trading',
  'stores',
  'widgets',
  'chart',
  'information',
  'orders',
  'palette',
  'legend',
  'periods',
  'search',
  'share',
  'replay',
  'screens',
  'settings',
  'templates',
  'drawing',
  'indicators',
  'toolbar',
]
/**
 * The start anchor and the final slash let the rules append a folder name. For the layer `time`,
 * the importing side becomes `^h5_chart/webchart/time/`, and the forbidden side lists `bars` to
 * `input` as alternatives. The path of a file beside the folders, such as `engine.ts`, doesn't
 * match a layer pattern, so separate rules cover it.
 */
const engine = '^h5_chart/webchart/'
/**
 * Both lists have a layer named `replay`. Only this prefix and the one of the engine keep the two
 * folders apart.
 */
const page = '^h5_chart/app/'
/**
 * Used as `pathNot` on the importing side, so that tests and the helpers in `testing` folders may
 * import across layers. The rule against circular imports doesn't use it and holds for tests too.
 */
const tests = '\\.test\\.ts$|/testing/'

// The layer rules are generated. `slice(0, -1)` leaves out the last layer, which has no later one,
// and `slice(i + 1)` collects the layers after the current one, so the order of the lists decides
// what is forbidden. A new folder has no layer rules until its name is in a list. The page rules
// let type imports and `import()` through, but the engine rules don't, and `tsPreCompilationDeps`
// makes imports that only carry types count as well.
module.exports = {
  forbidden: [
    {
      name: 'imports-must-not-be-circular',
      severity: 'error',
      from: {},
      to: { circular: true },
    },
    ...engineLayers.slice(0, -1).map((layer, i) => ({
      name: `engine-layer-${layer}-must-not-import-a-later-layer`,
      severity: 'error',
      from: { path: `${engine}${layer}/`, pathNot: tests },
      to: { path: `${engine}(${engineLayers.slice(i + 1).join('|')})/` },
    })),
    ...pageLayers.slice(0, -1).map((layer, i) => ({
      name: `page-layer-${layer}-must-not-import-a-later-layer`,
      severity: 'error',
      from: { path: `${page}${layer}/`, pathNot: tests },
      to: {
        path: `${page}(${pageLayers.slice(i + 1).join('|')})/`,
        dynamic: false,
        dependencyTypesNot: ['type-only'],
      },
    })),
    {
      name: 'engine-layers-must-not-import-files-beside-the-layers',
      severity: 'error',
      from: { path: `${engine}(${engineLayers.join('|')})/`, pathNot: tests },
      to: { path: `${engine}\\w+\\.ts$` },
    },
    {
      name: 'indicators-and-drawing-tools-must-load-lazily',
      severity: 'error',
      from: { path: `${engine}(engine|pageNames)\\.ts$` },
      to: { path: `${engine}(index/|tools/\\w+\\.ts$)` },
    },
    {
      name: 'engine-must-not-import-the-page',
      severity: 'error',
      from: { path: engine, pathNot: tests },
      to: { path: '^h5_chart/(app/|main|env)' },
    },
    {
      name: 'page-must-import-the-engine-through-engine.ts',
      severity: 'error',
      from: { path: '^h5_chart/(app/|main)', pathNot: tests },
      to: { path: engine, pathNot: `${engine}(engine|showOnPage)\\.ts$|\\.css$` },
    },
    {
      name: 'news-pages-must-not-import-the-chart-page-or-the-stand-in',
      severity: 'error',
      from: { path: '^news/' },
      to: { path: '^(h5_chart|standin)/' },
    },
    {
      name: 'chart-page-must-not-import-the-news-pages',
      severity: 'error',
      from: { path: '^h5_chart/' },
      to: { path: '^news/' },
    },
    {
      name: 'only-tests-of-the-chart-page-may-import-the-stand-in',
      severity: 'error',
      from: { path: '^h5_chart/', pathNot: tests },
      to: { path: '^standin/' },
    },
    {
      name: 'stand-in-may-only-import-settings-host-messages-and-article-types',
      severity: 'error',
      from: { path: '^standin/' },
      to: { path: '^(h5_chart|news)/', pathNot: '^(h5_chart/(settings|app/host/messages)|news/page/record)\\.ts$' },
    },
    {
      name: 'imported-file-or-package-must-exist',
      severity: 'error',
      from: {},
      to: { couldNotResolve: true, pathNot: '\\?' },
    },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsPreCompilationDeps: true,
    tsConfig: { fileName: 'tsconfig.json' },
    enhancedResolveOptions: {
      exportsFields: ['exports'],
      conditionNames: ['import', 'require', 'node', 'default', 'types'],
      extensions: ['.ts', '.js', '.mjs', '.vue', '.json'],
    },
  },
}
