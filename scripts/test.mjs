/** `npm test`: everything that must hold before a change lands. `npm run check` leaves out the build and the whole-page tests. */
import { installChromium, installPackages, run, tool } from './setup.mjs'

const quick = process.argv.includes('--quick')
/** A dot for each test that passes; one that fails tells everything. */
const runTests = (...projects) =>
  tool('vitest', ['run', '--reporter=dot', '--silent=passed-only', ...projects.flatMap((name) => ['--project', name])])

installPackages()
installChromium()
tool('@biomejs/biome', ['check', '--error-on-warnings'])
tool('vue-tsc', ['--noEmit'])
tool('dependency-cruiser:depcruise', ['h5_chart', 'news', 'standin', '--output-type', 'err'])
runTests('node', 'browser')
if (!quick) {
  run(process.execPath, ['scripts/build.mjs'])
  runTests('e2e')
}
