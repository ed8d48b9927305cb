/** `npm run gallery`: pictures of every indicator, drawing tool and screen, in `dist/gallery/`. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { installChromium, installPackages, root, run, tool } from './setup.mjs'

installPackages()
installChromium()
mkdirSync(join(root, 'dist/gallery'), { recursive: true })
run(process.execPath, ['scripts/build.mjs'])
tool('vitest', ['run', '--project', 'gallery', '--project', 'screens', ...process.argv.slice(2)])
