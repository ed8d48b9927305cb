/**
 * Builds the news pages into `dist/news`, laid out as a host app packs them. The page files are templates that the host
 * fills in: they are copied as they are. The scripts are classic ones for web views as old as Chrome 69 and iOS 12.2,
 * so that the pages also run from local files.
 */
import { cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import svg2ttf from 'svg2ttf'
import { build } from 'vite'

const source = fileURLToPath(new URL('.', import.meta.url))
const target = fileURLToPath(new URL('../dist/news', import.meta.url))
const packages = fileURLToPath(new URL('../node_modules', import.meta.url))

/** Source, target, and the name under which a page finds what the script exports. */
const scripts = [
  ['page/main.ts', 'Scripts/dist/detail/newsdetailm.js'],
  ['page/cardPainter.ts', 'Scripts/dist/detail/cardpainter.js'],
  ['comment/comment.ts', 'Scripts/dist/gulp/comment/comment.js', 'commentList'],
  ['adaptation/adaptation.ts', 'Scripts/dist/gulp/adaptation/adaptation.js'],
]

const copies = {
  'comment/comment.css': 'Styles/gulp/comment.css',
  'iconfont/iconfont.css': 'iconfont/iconfont.css',
  image: 'image',
  // An iPhone host looks for the badges beside the page.
  'image/member_en.svg': 'member_en.svg',
  'image/member_cn.svg': 'member_cn.svg',
}

await rm(target, { recursive: true, force: true })
for (const [from, to] of Object.entries(copies)) await cp(join(source, from), join(target, to), { recursive: true })
const styles = ['base', 'article', 'card'].map((name) => readFile(join(source, `style/${name}.css`), 'utf8'))
await put('Styles/dist/detail/newsdetailandroid.css', (await Promise.all(styles)).join('\n'))
await put(
  'font/numbers.woff2',
  await readFile(join(packages, '@fontsource/roboto/files/roboto-latin-400-normal.woff2')),
)
const icons = svg2ttf(await readFile(join(source, 'iconfont/iconfont.svg'), 'utf8'), { ts: 0 })
await put('iconfont/iconfont.ttf', icons.buffer)
for (const name of await readdir(join(source, 'help'))) {
  if (name.endsWith('.json')) await put(`help/${name}`, await readFile(join(source, 'help', name)))
}

for (const [from, to, name = 'news'] of scripts) {
  const [output] = await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      target: ['chrome69', 'ios12.2'],
      lib: { entry: join(source, from), formats: ['iife'], name },
    },
  })
  await put(to, output.output[0].code)
}

// The page files come last: where they are newer than the sources, the rest is complete.
for (const name of ['newsdetail.html', 'analystNewsDetail.html']) await put(name, await template(name))

async function put(name, content) {
  const file = join(target, name)
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, content)
}

/** The host replaces every "%s" of a page file, so there must be the twelve of the start call and no other. */
async function template(name) {
  const text = await readFile(join(source, name), 'utf8')
  const places = text.split('%s').length - 1
  if (places !== 12) throw new Error(`${name} has ${places} places for the host to fill in, not 12.`)
  return text
}
