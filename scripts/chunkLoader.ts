/**
 * Stands in the built page before its scripts (`classicScripts.ts` puts it there). Each script hands over a function that
 * has yet to run; `load` brings what an `import()` needs. What failed is asked for again the next time.
 */

type Run = (require: (path: string) => object, exports: object) => void

const added: Record<string, Run> = {}
const modules: Record<string, object> = {}
const files: Record<string, Promise<unknown> | undefined> = {}

function require(path: string): object {
  if (!modules[path]) {
    modules[path] = {}
    added[path](require, modules[path])
  }
  return modules[path]
}

/** Scripts and styles come through elements: a page that was opened from a file may not fetch. */
function bring(path: string): Promise<unknown> {
  files[path] ??= new Promise((resolve, reject) => {
    const isStyle = path.endsWith('.css')
    const element = Object.assign(
      document.createElement(isStyle ? 'link' : 'script'),
      isStyle ? { rel: 'stylesheet', href: path } : { src: path },
    )
    element.onload = resolve
    element.onerror = () => {
      files[path] = undefined
      element.remove()
      reject(new Error(`${path} could not be loaded.`))
    }
    document.head.append(element)
  })
  return files[path]
}

Object.assign(window, {
  pageScripts: {
    require,
    add(path: string, run: Run): void {
      added[path] = run
    },
    load: (path: string, paths: readonly string[]) => Promise.all(paths.map(bring)).then(() => require(path)),
  },
})
