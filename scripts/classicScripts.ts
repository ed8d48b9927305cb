/**
 * Builds the page from classic scripts, which also run from local files. Browsers refuse module scripts, `fetch` and
 * `import()` there. The bundler writes CommonJS files, and `chunkLoader.ts` loads and connects them in the page.
 */
import { fileURLToPath } from 'node:url'
import { build, type HtmlTagDescriptor, type Plugin, type Rolldown } from 'vite'

type Bundle = Rolldown.OutputBundle
type Chunk = Rolldown.OutputChunk

/** The oldest web views that phones still have: those of Android 8 and iOS 12. */
const target = ['chrome69', 'ios12.2']

/** Bundles a file of this folder with all of its imports. Returns the code of the script. */
async function bundleScript(fileName: string): Promise<string> {
  const input = fileURLToPath(new URL(fileName, import.meta.url))
  const rolldownOptions = { input, output: { format: 'iife' } } as const
  const result = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, target, modulePreload: false, rolldownOptions },
  })
  if (!Array.isArray(result) && !('output' in result)) throw new Error(`${fileName} could not be bundled.`)
  return [result].flat()[0].output[0].code
}

/**
 * Returns the names of a chunk and of all scripts and style sheets that it imports, in the order
 * in which they must load.
 */
function filesToLoad(fileName: string, bundle: Bundle, foundFiles = new Set<string>()): Set<string> {
  const chunk = bundle[fileName]
  if (chunk?.type !== 'chunk' || foundFiles.has(fileName)) return foundFiles
  for (const imported of chunk.imports) filesToLoad(imported, bundle, foundFiles)
  // The style sheet of a component comes after those of its parts, because it changes their styles.
  for (const style of chunk.viteMetadata?.importedCss ?? []) foundFiles.add(style)
  return foundFiles.add(fileName)
}

const dynamicImportPattern = /Promise\.resolve\(\)\.then\(\(\)\s*=>\s*require\((["'`])\.\/(.+?)\1\)\)/g
const staticImportPattern = /\brequire\((["'`])\.\/(?=[^"'`]+\.js\1\))/g

/**
 * Converts a CommonJS file to a classic script, and makes the paths of its imports relative to the page. The
 * `startFiles` load with the page: they run immediately, and no `import()` loads them again.
 */
function toClassicScript(
  { fileName, code, dynamicImports }: Chunk,
  bundle: Bundle,
  startFiles: ReadonlySet<string>,
): string {
  const folder = fileName.replace(/[^/]*$/, '')
  const foundImports = new Set([...code.matchAll(dynamicImportPattern)].map(([, , name]) => folder + name))
  if (dynamicImports.some((name) => !foundImports.has(name)))
    throw new Error(`An import() in ${fileName} doesn't match dynamicImportPattern in scripts/classicScripts.ts.`)
  const body = code
    .replace(dynamicImportPattern, (_, _quote, name) => {
      const files = [...filesToLoad(folder + name, bundle)]
        .filter((file) => !startFiles.has(file))
        .map((file) => `./${file}`)
      return `pageScripts.load("./${folder + name}",${JSON.stringify(files)})`
    })
    .replace(staticImportPattern, `require($1./${folder}`)
  // The parentheses around the function make the browser compile it immediately. Without them, the browser would read
  // the code twice. The inner functions aren't all compiled immediately, because the page would then start later.
  const addCall = `pageScripts.add("./${fileName}",(function(require,exports){${body}\n}));`
  return startFiles.has(fileName) ? `${addCall}pageScripts.require("./${fileName}");` : addCall
}

export function classicScripts(): Plugin {
  return {
    name: 'classic-scripts',
    apply: 'build',
    enforce: 'post',
    config: () => ({
      build: {
        target,
        modulePreload: false,
        rolldownOptions: { output: { format: 'cjs' }, checks: { emptyImportMeta: false } },
      },
      experimental: {
        renderBuiltUrl: (name, { hostType }) =>
          hostType === 'js' ? { runtime: JSON.stringify(`./${name}`) } : { relative: true },
      },
    }),
    async buildStart() {
      this.emitFile({ type: 'asset', name: 'polyfills.js', source: await bundleScript('polyfills.js') })
    },
    transformIndexHtml: {
      order: 'post',
      async handler(html, { bundle = {}, chunk }) {
        const polyfillFile = Object.values(bundle).find(({ name }) => name === 'polyfills.js')?.fileName
        const scriptTag = (content: Pick<HtmlTagDescriptor, 'attrs' | 'children'>) =>
          ({ tag: 'script', injectTo: 'body', ...content }) as const
        return {
          html: html.replace(/\s*<script type="module".*?<\/script>/, '').replace(/ crossorigin(?:="[^"]*")?/g, ''),
          tags: [
            // Loads the polyfills if `structuredClone` is missing. Only the oldest web views need them.
            scriptTag({
              children: `"structuredClone"in window||document.write('<script src="./${polyfillFile}"><\\/script>');`,
            }),
            // With a `sourceURL`, errors of this script don't contain the URL of the page, which
            // includes the user's token.
            scriptTag({ children: `${await bundleScript('chunkLoader.ts')}//# sourceURL=chunkLoader.js` }),
            ...[...filesToLoad(chunk?.fileName ?? '', bundle)]
              .filter((file) => file.endsWith('.js'))
              .map((file) => scriptTag({ attrs: { src: `./${file}` } })),
          ],
        }
      },
    },
    generateBundle(_, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const startFiles = filesToLoad(chunks.find(({ isEntry }) => isEntry)?.fileName ?? '', bundle)
      for (const chunk of chunks) chunk.code = toClassicScript(chunk, bundle, startFiles)
    },
  }
}
