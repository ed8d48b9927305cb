/**
 * `npm run build`: the chart page in `dist/h5_chart`, the same page as a flat package for iPhone hosts in
 * `dist/h5_chart_flat`, and the news pages in `dist/news`.
 */
import { existsSync } from 'node:fs'
import { cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { installPackages, root, tool } from './setup.mjs'

const page = join(root, 'dist/h5_chart')
const flat = join(root, 'dist/h5_chart_flat')

installPackages()
// Without the names of a thousand pictures.
tool('vite', ['build', '--logLevel', 'warn'])
await flatten(page, flat)
if (existsSync(join(root, 'news/build.mjs'))) tool('tsx', ['news/build.mjs'])

/**
 * An iPhone host copies its web files into one folder without subfolders, so every file goes by its bare name there, and
 * every text that names a path names the file instead.
 */
async function flatten(from, to) {
  await rm(to, { recursive: true, force: true })
  await mkdir(to, { recursive: true })
  const files = (await readdir(from, { recursive: true, withFileTypes: true })).filter((entry) => entry.isFile())
  const names = files.map((file) => file.name)
  const twice = names.find((name, i) => names.indexOf(name) !== i)
  if (twice) throw new Error(`Two files are called ${twice}: a flat package can't hold both.`)
  const folderOf = (file) => file.parentPath.slice(from.length + 1).replaceAll('\\', '/')
  const folders = [...new Set(files.map(folderOf).filter(Boolean))]
  const paths = new RegExp(
    `(?:\\.{0,2}/)*(?:${folders.sort((a, b) => b.length - a.length).join('|')})/(?=[\\w@-])`,
    'g',
  )
  for (const file of files) {
    const source = join(file.parentPath, file.name)
    const target = join(to, basename(file.name))
    if (/\.(html|js|css)$/.test(file.name)) {
      await writeFile(target, (await readFile(source, 'utf8')).replace(paths, './'))
    } else {
      await cp(source, target)
    }
  }
}
