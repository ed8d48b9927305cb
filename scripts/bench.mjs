/** `npm run bench`: what a finger feels, and how long the built page takes to its first candles, as ratios of one run. */
import { installChromium, installPackages, run, tool } from './setup.mjs'

installPackages()
installChromium()
tool('vitest', ['run', '--project', 'bench'])
run(process.execPath, ['scripts/build.mjs'])
tool('vitest', ['run', '--project', 'start'])
