/**
 * Loads and runs the scripts of the built page. `classicScripts.ts` puts this script into the page before
 * them. Each of them passes a function to `add`, which runs when the script is first required. An `import()`
 * becomes a call of `load`.
 */

type ModuleFunction = (require: (path: string) => object, exports: object) => void

const moduleFunctions: Record<string, ModuleFunction> = {}
const moduleExports: Record<string, object> = {}
const fileLoads: Record<string, Promise<unknown> | undefined> = {}

/** Returns the exports of a script. Runs the script if this is its first use. */
function require(path: string): object {
  if (!moduleExports[path]) {
    moduleExports[path] = {}
    moduleFunctions[path](require, moduleExports[path])
  }
  return moduleExports[path]
}

/**
 * Creates the element for a style sheet that is loaded lazily. An iPhone doesn't apply the style sheet while
 * another one is loading, unless the other one has `media="print"`. So each style sheet has this medium until
 * it has loaded. Then, the medium is changed in `mediaText`, because older browsers load the style sheet again
 * if the attribute changes.
 */
function createStyleSheetLink(href: string): HTMLLinkElement {
  const properties = { rel: 'stylesheet', href, fetchPriority: 'high' }
  const link = Object.assign(document.createElement('link'), properties, { media: 'print' })
  // A screenshot of the page is painted from a copy of its elements. The copied style sheet must apply to it, so the
  // copy has no `media="print"`.
  link.cloneNode = () => Object.assign(document.createElement('link'), properties)
  link.addEventListener('load', () => {
    link.sheet!.media.mediaText = 'all'
  })
  return link
}

/**
 * Loads a script or a style sheet, unless it has loaded already. Uses elements, because a page that was opened from a
 * file can't use `fetch`. After a failure, the next call tries again.
 */
function loadFile(path: string): Promise<unknown> {
  fileLoads[path] ??= new Promise((resolve, reject) => {
    const element = path.endsWith('.css')
      ? createStyleSheetLink(path)
      : Object.assign(document.createElement('script'), { src: path })
    element.onload = resolve
    element.onerror = () => {
      fileLoads[path] = undefined
      element.remove()
      reject(new Error(`${path} could not be loaded.`))
    }
    document.head.append(element)
  })
  return fileLoads[path]
}

// The scripts of the built page call these functions.
Object.assign(window, {
  pageScripts: {
    require,
    add(path: string, moduleFunction: ModuleFunction): void {
      moduleFunctions[path] = moduleFunction
    },
    load: (path: string, neededFiles: readonly string[]) =>
      Promise.all(neededFiles.map(loadFile)).then(() => require(path)),
  },
})
