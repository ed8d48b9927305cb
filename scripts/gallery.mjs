/** `npm run gallery`: pictures of every indicator and drawing tool, in `dist/gallery/`. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { installChromium, installPackages, root, tool } from './setup.mjs'

installPackages()
installChromium()
mkdirSync(join(root, 'dist/gallery'), { recursive: true })
tool('vitest', ['run', '--project', 'gallery'])
