/** The settings that the page and its services share, as Vite gives them to the page. */
import { fileURLToPath } from 'node:url'
import { loadEnv } from 'vite'
import { type Settings, settingsOf } from '../h5_chart/settings'

const folder = fileURLToPath(new URL('../h5_chart', import.meta.url))

export const readSettings = (): Settings => settingsOf('test', loadEnv('test', folder))
