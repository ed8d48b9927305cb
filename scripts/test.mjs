/** `npm test`: everything that must hold before a change lands. `npm run check` leaves out the build and the whole-page tests. */
import { installChromium, installPackages, run, tool } from './setup.mjs'

const quick = process.argv.includes('--quick')

installPackages()
installChromium()
tool('@biomejs/biome', ['check', '--error-on-warnings'])
tool('vue-tsc', ['--noEmit'])
tool('dependency-cruiser:depcruise', ['h5_chart', 'news', 'standin', '--output-type', 'err'])
tool('vitest', ['run', '--project', 'node', '--project', 'browser'])
if (!quick) {
  run(process.execPath, ['scripts/build.mjs'])
  tool('vitest', ['run', '--project', 'e2e'])
}
