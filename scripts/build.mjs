/**
 * `npm run build`: builds the chart page into `dist/h5_chart`, a flat copy of it for iPhone hosts into
 * `dist/h5_chart_flat`, and the news pages into `dist/news`.
 */
import { existsSync } from 'node:fs'
import { cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { installPackages, root, runTool } from './setup.mjs'

const pageFolder = join(root, 'dist/h5_chart')
const flatFolder = join(root, 'dist/h5_chart_flat')

installPackages()
// Hides the list of written files, which has a thousand pictures.
runTool('vite', ['build', '--logLevel', 'warn'])
await copyFlat(pageFolder, flatFolder)
if (existsSync(join(root, 'news/build.mjs'))) runTool('tsx', ['news/build.mjs'])

/**
 * Copies all files of a folder and its subfolders into one folder without subfolders, because an iPhone host stores its
 * web files like that. Replaces the paths in pages, scripts and style sheets by the names of the files.
 */
async function copyFlat(sourceFolder, targetFolder) {
  await rm(targetFolder, { recursive: true, force: true })
  await mkdir(targetFolder, { recursive: true })
  const files = (await readdir(sourceFolder, { recursive: true, withFileTypes: true })).filter((entry) =>
    entry.isFile(),
  )
  const names = files.map((file) => file.name)
  const duplicateName = names.find((name, i) => names.indexOf(name) !== i)
  if (duplicateName) throw new Error(`Two files are called ${duplicateName}. The flat package can only contain one.`)
  const subfolderOf = (file) => file.parentPath.slice(sourceFolder.length + 1).replaceAll('\\', '/')
  const subfolders = [...new Set(files.map(subfolderOf).filter(Boolean))]
  const subfolderPaths = new RegExp(
    `(?:\\.{0,2}/)*(?:${subfolders.sort((a, b) => b.length - a.length).join('|')})/(?=[\\w@-])`,
    'g',
  )
  for (const file of files) {
    const source = join(file.parentPath, file.name)
    const target = join(targetFolder, basename(file.name))
    if (/\.(html|js|css)$/.test(file.name)) {
      await writeFile(target, (await readFile(source, 'utf8')).replace(subfolderPaths, './'))
    } else {
      await cp(source, target)
    }
  }
}
