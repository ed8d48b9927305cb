/**
 * What a fresh machine lacks: the packages of the lock file, and Chromium for the tests. Every script of package.json
 * starts here, so it may use nothing but Node.js itself.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

// A machine that has it for another project would get half of the packages, and the built page's ways in `npm start`.
delete process.env.NODE_ENV
// With this, Node.js would ask a company's proxy for this machine, too.
delete process.env.NODE_USE_ENV_PROXY

// Settings for another test system, in the shell or in `.env.local`, are meant for builds: all else plays on the stand-in.
if (!process.argv[1].endsWith('build.mjs')) {
  for (const name in process.env) if (name.startsWith('VITE_TEST_')) delete process.env[name]
  // What stands in the environment counts before all files.
  process.loadEnvFile(join(root, 'h5_chart/.env'))
}

/** Runs a command in the project folder and ends this process when it fails, with an advice that helps then. */
export function run(command, args, advice) {
  const { error, status } = spawnSync(command, args, { cwd: root, stdio: 'inherit' })
  if (error) throw error
  if (status === 0) return
  if (advice) console.error(advice)
  process.exit(status ?? 1)
}

/** Runs a tool that the packages bring. */
export const tool = (name, args, advice) => run(process.execPath, [binary(name), ...args], advice)

function binary(name) {
  const [packageName, bin = packageName.split('/').pop()] = name.split(':')
  const folder = join(root, 'node_modules', packageName)
  const { bin: bins } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  return join(folder, typeof bins === 'string' ? bins : bins[bin])
}

/** What npm notes of its packages, by their folders. */
const notedIn = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages

/** All packages are here in their versions, and their programs run on this machine: a folder may be used from two systems. */
function hasPackages() {
  const noted = 'node_modules/.package-lock.json'
  if (!existsSync(join(root, noted))) return false
  const installed = notedIn(noted)
  return (
    Object.entries(notedIn('package-lock.json')).every(
      ([folder, { version, optional }]) => folder === '' || optional || installed[folder]?.version === version,
    ) && spawnSync(process.execPath, [binary('@biomejs/biome'), '--version']).status === 0
  )
}

/** Ends at once where a sign in the folder's path would have the tools fail or hang without a word. */
function refuseSigns(signs) {
  const [sign] = signs.exec(root) ?? []
  if (!sign) return
  console.error(`Please move or rename this folder: its path has a ${sign}, with which the tools don't work.`)
  process.exit(1)
}

export function installPackages() {
  refuseSigns(/[#%?]/)
  if (hasPackages()) return
  console.log('Installing packages ...')
  // All that the lock file names, whatever this user or a folder above has set for other projects.
  const install =
    'npm ci --include=dev --include=optional --legacy-peer-deps=false --workspaces=false --install-strategy=hoisted'
  // On Windows npm is a script, which only a shell starts.
  const { status } = spawnSync(install, { cwd: root, stdio: 'inherit', shell: true })
  if (status !== 0) process.exit(status ?? 1)
}

/** It starts, and finds the files of the tests: a snap has a `/tmp` of its own. On Windows, asking for its version opens it. */
function isBrowser(file) {
  if (process.platform === 'win32') return existsSync(file)
  const { status, stdout } = spawnSync(file, ['--version'], { encoding: 'utf8' })
  return status === 0 && !stdout.includes('snap')
}

const browserNames = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** Where Playwright keeps the browser that it brings itself. */
function fetchedChromium() {
  const path = "import('playwright').then(({ chromium }) => console.log(chromium.executablePath()))"
  return spawnSync(process.execPath, ['-e', path], { cwd: root, encoding: 'utf8' }).stdout.trim()
}

function findChromium() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  const files = folders.flatMap((folder) => browserNames.map((name) => join(folder, name)))
  return files.find(isBrowser) ?? [fetchedChromium()].find(isBrowser)
}

/** The browser that the tests drive. What brings it without a question is tried in turn. */
export function installChromium() {
  refuseSigns(/'/)
  const isRoot = process.getuid?.() === 0
  // What fails is told in one sentence, below.
  const options = {
    cwd: root,
    stdio: ['ignore', 'inherit', 'ignore'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  }
  const aptGet = (...args) => spawnSync('apt-get', ['-qq', ...args], options)
  const playwright = (...args) => spawnSync(process.execPath, [binary('playwright'), ...args], options)

  let path = process.env.CHROMIUM_PATH || findChromium()
  if (!path) console.log('Installing Chromium ...')
  if (!path && isRoot && existsSync('/etc/debian_version')) {
    aptGet('update')
    // Ubuntu's package only asks for a snap.
    aptGet('install', '-y', '--no-install-recommends', 'chromium')
    path = findChromium()
  }
  if (!path) {
    playwright('install', 'chromium')
    path = findChromium()
  }
  if (!path && isRoot) {
    playwright('install-deps', 'chromium')
    path = findChromium()
  }
  if (!path || !isBrowser(path)) {
    console.error(
      'The tests need a Chromium that starts here, and no snap. Get it with "npx playwright install --with-deps chromium", or set CHROMIUM_PATH to its program file.',
    )
    process.exit(1)
  }
  process.env.CHROMIUM_PATH = path
}
