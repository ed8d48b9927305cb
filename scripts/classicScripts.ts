/**
 * Builds the page out of classic scripts, which also run from local files: there module scripts, `fetch` and `import()`
 * are refused. The bundler writes CommonJS; `chunkLoader.ts` connects its files in the page.
 */
import { fileURLToPath } from 'node:url'
import { build, type HtmlTagDescriptor, type Plugin, type Rolldown } from 'vite'

type Bundle = Rolldown.OutputBundle
type Chunk = Rolldown.OutputChunk

/** Android 8 and iOS 12 web views are the oldest that phones still have. */
const target = ['chrome69', 'ios12.2']

/** One file of this folder with all that it imports, as a script of its own. */
async function scriptOf(name: string): Promise<string> {
  const input = fileURLToPath(new URL(name, import.meta.url))
  const rolldownOptions = { input, output: { format: 'iife' } } as const
  const result = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, target, modulePreload: false, rolldownOptions },
  })
  if (!Array.isArray(result) && !('output' in result)) throw new Error(`${name} was not built.`)
  return [result].flat()[0].output[0].code
}

/** A chunk after all that it imports, styles included. */
function filesOf(name: string, bundle: Bundle, found = new Set<string>()): Set<string> {
  const chunk = bundle[name]
  if (chunk?.type !== 'chunk' || found.has(name)) return found
  for (const imported of chunk.imports) filesOf(imported, bundle, found)
  // Its own styles come last: they change those of what it is made of.
  for (const style of chunk.viteMetadata?.importedCss ?? []) found.add(style)
  return found.add(name)
}

const dynamicImport = /Promise\.resolve\(\)\.then\(\(\)\s*=>\s*require\((["'`])\.\/(.+?)\1\)\)/g
const staticImport = /\brequire\((["'`])\.\/(?=[^"'`]+\.js\1\))/g

/** Files name each other by their path from the page. `start` are those with which it starts. */
function classicCode({ fileName, code, dynamicImports }: Chunk, bundle: Bundle, start: ReadonlySet<string>): string {
  const folder = fileName.replace(/[^/]*$/, '')
  const late = new Set([...code.matchAll(dynamicImport)].map(([, , name]) => folder + name))
  if (dynamicImports.some((name) => !late.has(name))) throw new Error(`An import() in ${fileName} has an unknown form.`)
  const body = code
    .replace(dynamicImport, (_, _quote, name) => {
      const files = [...filesOf(folder + name, bundle)].filter((file) => !start.has(file)).map((file) => `./${file}`)
      return `pageScripts.load("./${folder + name}",${JSON.stringify(files)})`
    })
    .replace(staticImport, `require($1./${folder}`)
  // Without the parentheses the browser reads everything twice. Asked to compile every function at once, it starts later.
  const added = `pageScripts.add("./${fileName}",(function(require,exports){${body}\n}));`
  return start.has(fileName) ? `${added}pageScripts.require("./${fileName}");` : added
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
      this.emitFile({ type: 'asset', name: 'polyfills.js', source: await scriptOf('polyfills.js') })
    },
    transformIndexHtml: {
      order: 'post',
      async handler(html, { bundle = {}, chunk }) {
        const polyfills = Object.values(bundle).find(({ name }) => name === 'polyfills.js')?.fileName
        const script = (content: Pick<HtmlTagDescriptor, 'attrs' | 'children'>) =>
          ({ tag: 'script', injectTo: 'body', ...content }) as const
        return {
          html: html.replace(/\s*<script type="module".*?<\/script>/, '').replace(/ crossorigin(?:="[^"]*")?/g, ''),
          tags: [
            script({
              children: `"structuredClone"in window||document.write('<script src="./${polyfills}"><\\/script>');`,
            }),
            // Its errors would name the page's address, in which the user's token stands.
            script({ children: `${await scriptOf('chunkLoader.ts')}//# sourceURL=chunkLoader.js` }),
            ...[...filesOf(chunk?.fileName ?? '', bundle)]
              .filter((file) => file.endsWith('.js'))
              .map((file) => script({ attrs: { src: `./${file}` } })),
          ],
        }
      },
    },
    generateBundle(_, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const start = filesOf(chunks.find(({ isEntry }) => isEntry)?.fileName ?? '', bundle)
      for (const chunk of chunks) chunk.code = classicCode(chunk, bundle, start)
    },
  }
}
