/**
 * `npm run gallery`: takes pictures of all indicators, drawing tools and bar displays, and writes them to
 * `dist/gallery/`. `npm run gallery screens` takes pictures of the screens and their widgets instead.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { installChromium, installPackages, root, run, runTool } from './setup.mjs'

const [subject, ...options] = process.argv.slice(2)

installPackages()
installChromium()
mkdirSync(join(root, 'dist/gallery'), { recursive: true })
if (subject === 'screens') {
  run(process.execPath, ['scripts/build.mjs'])
  runTool('vitest', [
    'run',
    '--project',
    'gallery',
    '--project',
    'screens',
    'gallery/widgets',
    'gallery/screens',
    ...options,
  ])
} else {
  runTool('vitest', ['run', '--project', 'gallery', 'gallery/chartObjects', ...process.argv.slice(2)])
}
