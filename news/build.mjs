/**
 * Builds the news pages into `dist/news`, with the folders that a host app needs. Copies the page files unchanged,
 * because they are templates that the host fills in.
 * Builds classic scripts instead of modules, so that the pages also run from local files. The scripts support web views
 * from Chrome 69 and iOS 12.2 on.
 */
import { cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import svg2ttf from 'svg2ttf'
import { build } from 'vite'

const source = fileURLToPath(new URL('.', import.meta.url))
const targetFolder = fileURLToPath(new URL('../dist/news', import.meta.url))
const packages = fileURLToPath(new URL('../node_modules', import.meta.url))

/** For each script: its source, its target, and the global variable that gets its exports. */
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
  // On an iPhone, the page looks for the badges in its own folder.
  'image/member_en.svg': 'member_en.svg',
  'image/member_cn.svg': 'member_cn.svg',
}

await rm(targetFolder, { recursive: true, force: true })
for (const [from, to] of Object.entries(copies))
  await cp(join(source, from), join(targetFolder, to), { recursive: true })
const styles = ['base', 'article', 'card'].map((name) => readFile(join(source, `style/${name}.css`), 'utf8'))
await writeTarget('Styles/dist/detail/newsdetailandroid.css', (await Promise.all(styles)).join('\n'))
await writeTarget(
  'font/numbers.woff2',
  await readFile(join(packages, '@fontsource/roboto/files/roboto-latin-400-normal.woff2')),
)
const icons = svg2ttf(await readFile(join(source, 'iconfont/iconfont.svg'), 'utf8'), { ts: 0 })
await writeTarget('iconfont/iconfont.ttf', icons.buffer)
for (const name of await readdir(join(source, 'help'))) {
  if (name.endsWith('.json')) await writeTarget(`help/${name}`, await readFile(join(source, 'help', name)))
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
  await writeTarget(to, output.output[0].code)
}

// The page files are written last: if they are newer than the sources, the build is complete and up to date.
for (const name of ['newsdetail.html', 'analystNewsDetail.html']) await writeTarget(name, await readTemplate(name))

async function writeTarget(name, content) {
  const file = join(targetFolder, name)
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, content)
}

/** Reads a page file. Checks that it has "%s" only for its 12 arguments, because the host replaces every "%s". */
async function readTemplate(name) {
  const text = await readFile(join(source, name), 'utf8')
  const count = text.split('%s').length - 1
  if (count !== 12) throw new Error(`${name} has ${count} places for the host to fill in, not 12.`)
  return text
}
