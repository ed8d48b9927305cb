/**
 * What a fresh machine lacks: the packages of the lock file, and Chromium for the tests. Every script of package.json
 * starts here, so it may use nothing but Node.js itself.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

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

export function installPackages() {
  const installed = join(root, 'node_modules/.package-lock.json')
  const wanted = join(root, 'package-lock.json')
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return
  console.log('Installing packages ...')
  // On Windows npm is a script, which only a shell starts.
  const { status } = spawnSync('npm ci', { cwd: root, stdio: 'inherit', shell: true })
  if (status !== 0) process.exit(status ?? 1)
}

/** The browser that Playwright would bring itself; nothing when it can't be had here. */
function fetchChromium() {
  console.log('Fetching Chromium ...')
  spawnSync(process.execPath, [binary('playwright'), 'install', 'chromium'], { cwd: root, stdio: 'inherit' })
  const path = "import('playwright').then(({ chromium }) => console.log(chromium.executablePath()))"
  const { stdout } = spawnSync(process.execPath, ['-e', path], { cwd: root, encoding: 'utf8' })
  return existsSync(stdout.trim()) ? stdout.trim() : undefined
}

const browserNames = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

function findChromium() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap((folder) => browserNames.map((name) => join(folder, name))).find((file) => existsSync(file))
}

/**
 * The browser that the tests drive. Debian's own package is installed when we may. Without it Playwright fetches one, and
 * the user is told what to do only when that fails, too.
 */
export function installChromium() {
  let path = findChromium()
  if (!path && process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    console.log('Installing Chromium ...')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    // Not every system made from Debian has the package.
    for (const args of [['update'], ['install', '-y', '--no-install-recommends', 'chromium']]) {
      spawnSync('apt-get', ['-qq', ...args], { stdio: 'inherit', env })
    }
    path = findChromium()
  }
  path ??= fetchChromium()
  if (!path || !existsSync(path)) {
    console.error(
      'The tests need Chromium. Install it (on Debian or Ubuntu: apt-get install chromium), or set CHROMIUM_PATH to its program file.',
    )
    process.exit(1)
  }
  process.env.CHROMIUM_PATH = path
}
