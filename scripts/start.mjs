/**
 * `npm start`: starts the stand-in. At one address, it serves a host page that contains the chart page, and the mock
 * services.
 */
import { installPackages, runTool } from './setup.mjs'

installPackages()
runTool('tsx', ['standin/main.ts', ...process.argv.slice(2)])
