/**
 * Configures the development server and the build of the chart page. The build has classic scripts, so that the page
 * also runs from local files inside a host app.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'
import { invalidSettings } from './h5_chart/settings.ts'
import { classicScripts } from './scripts/classicScripts.ts'
import { legacyStyles } from './scripts/legacyStyles.ts'
import { splitTexts } from './scripts/splitTexts.ts'
import { startGroups } from './scripts/startGroups.ts'

/**
 * Adds the pictures that the engine loads by their path at run time, such as "webchart/image/noData.png". The
 * development server finds them in the source folder, and the built page has them at the same path. In the flat
 * package, the engine only finds them if its code contains the whole path (see `scripts/build.mjs`).
 */
const enginePictures: Plugin = {
  name: 'engine-pictures',
  apply: 'build',
  generateBundle() {
    for (const folder of ['webchart/image/', 'webchart/chartEmoji/']) {
      const sourceFolder = new URL(`h5_chart/${folder}`, import.meta.url)
      const fileNames = existsSync(sourceFolder) ? readdirSync(sourceFolder) : []
      for (const fileName of fileNames.filter((name) => /\.(png|gif|svg|txt)$/.test(name)))
        this.emitFile({
          type: 'asset',
          fileName: folder + fileName,
          source: readFileSync(new URL(fileName, sourceFolder)),
        })
    }
  },
}

/**
 * Warns if settings are missing or invalid. The build doesn't fail, because it still works in modes that have their
 * settings. Only `npm run build` warns, because the builds of other commands aren't published. npm stores the name of
 * the command in `npm_lifecycle_event`.
 */
const checkSettings: Plugin = {
  name: 'check-settings',
  apply: (_, { command }) => command === 'build' && (process.env.npm_lifecycle_event ?? 'build') === 'build',
  configResolved({ env, logger }) {
    const problems = (['test', 'prod'] as const).flatMap((mode) => invalidSettings(mode, env))
    if (problems.length > 0)
      logger.warn(
        `Missing or invalid settings: ${problems.join(', ')}. The pages were built, but need them to reach your services. See h5_chart/.env.`,
      )
  },
}

export default defineConfig({
  root: fileURLToPath(new URL('h5_chart', import.meta.url)),
  base: './',
  // Ignores PostCSS settings in the folders above.
  css: { postcss: {} },
  plugins: [vue(), classicScripts(), legacyStyles, splitTexts(), enginePictures, checkSettings],
  build: {
    outDir: fileURLToPath(new URL('dist/h5_chart', import.meta.url)),
    emptyOutDir: true,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { output: { codeSplitting: { groups: startGroups } } },
  },
})
