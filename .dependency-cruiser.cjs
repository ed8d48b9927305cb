/**
 * The import rules of the house. A folder of the engine imports only from folders above it in `engineRooms`;
 * the app sees the engine through its one door; the news pages and the chart page share nothing.
 */
const engineRooms = [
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
/** The app's, in the same order. Types may come from anywhere, and a screen loads others when they open. */
const appRooms = [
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
const engine = '^h5_chart/webchart/'
const app = '^h5_chart/app/'
const tests = '\\.test\\.ts$|/testing/'

module.exports = {
  forbidden: [
    {
      name: 'no-circles',
      severity: 'error',
      from: {},
      to: { circular: true },
    },
    ...engineRooms.slice(0, -1).map((room, i) => ({
      name: `${room}-imports-only-from-above`,
      severity: 'error',
      from: { path: `${engine}${room}/`, pathNot: tests },
      to: { path: `${engine}(${engineRooms.slice(i + 1).join('|')})/` },
    })),
    ...appRooms.slice(0, -1).map((room, i) => ({
      name: `app-${room}-imports-only-from-above`,
      severity: 'error',
      from: { path: `${app}${room}/`, pathNot: tests },
      to: {
        path: `${app}(${appRooms.slice(i + 1).join('|')})/`,
        dynamic: false,
        dependencyTypesNot: ['type-only'],
      },
    })),
    {
      name: 'rooms-do-not-see-the-doors',
      severity: 'error',
      from: { path: `${engine}(${engineRooms.join('|')})/`, pathNot: tests },
      to: { path: `${engine}\\w+\\.ts$` },
    },
    {
      name: 'the-start-has-no-kinds',
      severity: 'error',
      from: { path: `${engine}(engine|pageNames)\\.ts$` },
      to: { path: `${engine}(index/|tools/\\w+\\.ts$)` },
    },
    {
      name: 'the-engine-does-not-know-the-app',
      severity: 'error',
      from: { path: engine, pathNot: tests },
      to: { path: '^h5_chart/(app/|main|env)' },
    },
    {
      name: 'the-app-uses-the-one-door',
      severity: 'error',
      from: { path: '^h5_chart/(app/|main)', pathNot: tests },
      to: { path: engine, pathNot: `${engine}(engine|showOnPage)\\.ts$|\\.css$` },
    },
    { name: 'news-stands-alone', severity: 'error', from: { path: '^news/' }, to: { path: '^(h5_chart|standin)/' } },
    {
      name: 'the-chart-does-not-know-the-news',
      severity: 'error',
      from: { path: '^h5_chart/' },
      to: { path: '^news/' },
    },
    {
      name: 'the-chart-does-not-know-the-stand-in',
      severity: 'error',
      from: { path: '^h5_chart/', pathNot: tests },
      to: { path: '^standin/' },
    },
    {
      name: 'the-stand-in-knows-only-settings-messages-and-articles',
      severity: 'error',
      from: { path: '^standin/' },
      to: { path: '^(h5_chart|news)/', pathNot: '^(h5_chart/(settings|app/host/messages)|news/page/record)\\.ts$' },
    },
    { name: 'nothing-unresolved', severity: 'error', from: {}, to: { couldNotResolve: true, pathNot: '\\?' } },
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
