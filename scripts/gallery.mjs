/**
 * `npm run gallery`: pictures of every indicator, drawing tool and bar display, in `dist/gallery/`.
 * `npm run gallery screens` takes those of the screens and of their pieces.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { installChromium, installPackages, root, run, tool } from './setup.mjs'

const [what, ...options] = process.argv.slice(2)

installPackages()
installChromium()
mkdirSync(join(root, 'dist/gallery'), { recursive: true })
if (what === 'screens') {
  run(process.execPath, ['scripts/build.mjs'])
  tool('vitest', [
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
  tool('vitest', ['run', '--project', 'gallery', 'gallery/chartObjects', ...process.argv.slice(2)])
}
