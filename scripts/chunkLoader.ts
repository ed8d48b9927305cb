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

/**
 * An iPhone applies no late style sheet while it waits for another, but doesn't wait for one that is for print. So each is
 * until it has come. By its attribute, older browsers would load it anew.
 */
function styleSheet(href: string): HTMLLinkElement {
  const sheet = { rel: 'stylesheet', href, fetchPriority: 'high' }
  const link = Object.assign(document.createElement('link'), sheet, { media: 'print' })
  // Pictures of the page are painted from a copy.
  link.cloneNode = () => Object.assign(document.createElement('link'), sheet)
  link.addEventListener('load', () => {
    link.sheet!.media.mediaText = 'all'
  })
  return link
}

/** Scripts and styles come through elements: a page that was opened from a file may not fetch. */
function bring(path: string): Promise<unknown> {
  files[path] ??= new Promise((resolve, reject) => {
    const element = path.endsWith('.css')
      ? styleSheet(path)
      : Object.assign(document.createElement('script'), { src: path })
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
