/** Reads the settings that the chart page and its services share, from the files that Vite reads for the page. */
import { fileURLToPath } from 'node:url'
import { loadEnv } from 'vite'
import { type Settings, settingsOf } from '../h5_chart/settings'

const chartFolder = fileURLToPath(new URL('../h5_chart', import.meta.url))

export const readSettings = (): Settings => settingsOf('test', loadEnv('test', chartFolder))
