/**
 * `npm test`: runs all checks and tests that must pass before a change is merged. `npm run check` leaves out the build and
 * the tests that need it. `npm run check NAME` runs the tests of one file, such as "palette", or the tests with NAME in
 * their title.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { installChromium, installPackages, root, run, runTool } from './setup.mjs'

const isQuick = process.argv.includes('--quick')
const name = process.argv
  .slice(2)
  .filter((word) => word !== '--quick')
  .join(' ')

/** Prints a dot for each test that passes, and the complete output of each test that fails. */
const dotOptions = ['--reporter=dot', '--silent=passed-only']
const runTests = (projects, options) =>
  runTool('vitest', [
    'run',
    ...projects.flatMap((project) => ['--project', project]),
    ...options,
    '--reporter=./scripts/retryReporter.mjs',
  ])
const build = () => run(process.execPath, ['scripts/build.mjs'])

function checkAll() {
  runTool(
    '@biomejs/biome',
    ['check', '--error-on-warnings'],
    'To correct line breaks, the order of imports and the like, run: npx biome check --write',
  )
  runTool('vue-tsc', ['--noEmit'])
  runTool('dependency-cruiser:depcruise', ['h5_chart', 'news', 'standin', '--output-type', 'err'])
  runTests(['node', 'browser'], dotOptions)
  if (isQuick) return
  build()
  runTests(['e2e'], dotOptions)
}

/** Runs the test files that are called `name`. If there are none, runs the tests with `name` in their title. */
function runTestsByName() {
  const testFiles = ['e2e', 'h5_chart', 'news', 'standin']
    .flatMap((folder) => readdirSync(join(root, folder), { recursive: true }).map((file) => `${folder}/${file}`))
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => file.endsWith('.test.ts'))
  const withoutEnding = (path) => `/${path}`.replace(/(\.node)?\.test\.ts$/, '')
  const namedFiles = testFiles.filter((file) => withoutEnding(file).endsWith(withoutEnding(name)))
  const titlePattern = name.replace(/[^\w\s]/g, '\\$&')
  const hasMatchingTitle = (file) =>
    new RegExp(`(test|\\))\\(['"\`].*${titlePattern}`).test(readFileSync(join(root, file), 'utf8'))
  const files = namedFiles.length > 0 ? namedFiles : testFiles.filter(hasMatchingTitle)
  if (files.length === 0) {
    console.error(`No test file is called "${name}", and no title of a test contains it.`)
    process.exit(1)
  }
  if (files.some((file) => file.startsWith('e2e/'))) build()
  runTests(
    ['node', 'browser', 'e2e'],
    ['--reporter=default', ...files, ...(namedFiles.length > 0 ? [] : ['-t', titlePattern])],
  )
}

installPackages()
installChromium()
if (name) runTestsByName()
else checkAll()
