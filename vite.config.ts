/** The chart page's build: classic scripts, so that the page also runs from local files inside a host app. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'
import { unfitSettings } from './h5_chart/settings.ts'
import { classicScripts } from './scripts/classicScripts.ts'
import { oldStyles } from './scripts/legacyStyles.ts'
import { textParts } from './scripts/splitTexts.ts'
import { startGroups } from './scripts/startGroups.ts'

/**
 * Pictures that the engine loads by their path while it runs, such as "webchart/image/noData.png". The development server
 * finds them in the source folder; the built page gets them at the same place, under the same names. Code that names a
 * whole path also finds them in the flat package, see `scripts/build.mjs`.
 */
const enginePictures: Plugin = {
  name: 'engine-pictures',
  apply: 'build',
  generateBundle() {
    for (const folder of ['webchart/image/', 'webchart/chartEmoji/']) {
      const source = new URL(`h5_chart/${folder}`, import.meta.url)
      const names = existsSync(source) ? readdirSync(source) : []
      for (const name of names.filter((name) => /\.(png|gif|svg|txt)$/.test(name)))
        this.emitFile({ type: 'asset', fileName: folder + name, source: readFileSync(new URL(name, source)) })
    }
  },
}

/**
 * A build without a back-end's settings works for the other modes; whoever ships it must know. The other commands of
 * package.json, which npm names here, build only for themselves.
 */
const namesUnfitSettings: Plugin = {
  name: 'unfit-settings',
  apply: (_, { command }) => command === 'build' && (process.env.npm_lifecycle_event ?? 'build') === 'build',
  configResolved({ env, logger }) {
    const unfit = (['test', 'prod'] as const).flatMap((mode) => unfitSettings(mode, env))
    if (unfit.length > 0) logger.warn(`This build has no proper value for ${unfit.join(', ')}. See h5_chart/.env.`)
  },
}

export default defineConfig({
  root: fileURLToPath(new URL('h5_chart', import.meta.url)),
  base: './',
  // Not those of a folder above.
  css: { postcss: {} },
  plugins: [vue(), classicScripts(), oldStyles, textParts(), enginePictures, namesUnfitSettings],
  build: {
    outDir: fileURLToPath(new URL('dist/h5_chart', import.meta.url)),
    emptyOutDir: true,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { output: { codeSplitting: { groups: startGroups } } },
  },
})
