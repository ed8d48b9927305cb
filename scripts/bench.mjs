/** `npm run bench`: what a finger feels, and how long the built page takes to its first candles, as ratios of one run. */
import { installChromium, installPackages, run, tool } from './setup.mjs'

installPackages()
installChromium()
// One file after the other: side by side they would slow each other down.
tool('vitest', ['run', '--project', 'bench', '--no-file-parallelism'])
run(process.execPath, ['scripts/build.mjs'])
tool('vitest', ['run', '--project', 'start'])
