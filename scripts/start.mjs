/** `npm start`: the stand-in services and the stand-in host with the chart page inside, at one address. */
import { installPackages, tool } from './setup.mjs'

installPackages()
tool('tsx', ['standin/main.ts', ...process.argv.slice(2)])
