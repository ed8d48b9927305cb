/**
 * `npm run bench`: measures how fast the chart reacts to touches, ticks and new bars, and how fast the built page
 * shows its first candles. Each duration is compared with another one on the same machine.
 */
import { installChromium, installPackages, run, runTool } from './setup.mjs'

installPackages()
installChromium()
// Runs one file after the other, because parallel benches would slow each other down.
runTool('vitest', ['run', '--project', 'bench', '--no-file-parallelism'])
run(process.execPath, ['scripts/build.mjs'])
runTool('vitest', ['run', '--project', 'start'])
