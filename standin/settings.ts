/** The settings that the page and its services share, as Vite gives them to the page. */
import { fileURLToPath } from 'node:url'
import { loadEnv } from 'vite'
import { type Settings, settingsOf } from '../h5_chart/settings'

const folder = fileURLToPath(new URL('../h5_chart', import.meta.url))
/** `npm start` has the page from its dev server, a test the built one. */
const mode = process.env.VITEST ? 'production' : 'development'

export const readSettings = (): Settings => settingsOf('test', loadEnv(mode, folder))
