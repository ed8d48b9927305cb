/**
 * `npm test`: everything that must hold before a change lands. `npm run check` leaves out the build and the whole-page tests.
 * `npm run check NAME` runs the tests of one file, such as "palette", or those with NAME in their title.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { installChromium, installPackages, root, run, tool } from './setup.mjs'

const isQuick = process.argv.includes('--quick')
const name = process.argv
  .slice(2)
  .filter((word) => word !== '--quick')
  .join(' ')

/** A dot for each test that passes; one that fails tells everything. */
const dots = ['--reporter=dot', '--silent=passed-only']
const runTests = (projects, options) =>
  tool('vitest', [
    'run',
    ...projects.flatMap((each) => ['--project', each]),
    ...options,
    '--reporter=./scripts/retryReporter.mjs',
  ])
const build = () => run(process.execPath, ['scripts/build.mjs'])

function checkAll() {
  tool(
    '@biomejs/biome',
    ['check', '--error-on-warnings'],
    'Line breaks, the order of imports and the like are mended by: npx biome check --write',
  )
  tool('vue-tsc', ['--noEmit'])
  tool('dependency-cruiser:depcruise', ['h5_chart', 'news', 'standin', '--output-type', 'err'])
  runTests(['node', 'browser'], dots)
  if (isQuick) return
  build()
  runTests(['e2e'], dots)
}

function checkOne() {
  const files = ['e2e', 'h5_chart', 'news', 'standin']
    .flatMap((folder) => readdirSync(join(root, folder), { recursive: true }).map((file) => `${folder}/${file}`))
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => file.endsWith('.test.ts'))
  const plain = (path) => `/${path}`.replace(/(\.node)?\.test\.ts$/, '')
  const named = files.filter((file) => plain(file).endsWith(plain(name)))
  const title = name.replace(/[^\w\s]/g, '\\$&')
  const hasTitle = (file) => new RegExp(`(test|\\))\\(['"\`].*${title}`).test(readFileSync(join(root, file), 'utf8'))
  const found = named.length > 0 ? named : files.filter(hasTitle)
  if (found.length === 0) {
    console.error(`No test file is called "${name}", and no test has that in its title.`)
    process.exit(1)
  }
  if (found.some((file) => file.startsWith('e2e/'))) build()
  runTests(['node', 'browser', 'e2e'], ['--reporter=default', ...found, ...(named.length > 0 ? [] : ['-t', title])])
}

installPackages()
installChromium()
if (name) checkOne()
else checkAll()
