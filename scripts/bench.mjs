/** `npm run bench`: what a finger feels, as ratios of one run. */
import { installChromium, installPackages, tool } from './setup.mjs'

installPackages()
installChromium()
tool('vitest', ['run', '--project', 'bench'])
