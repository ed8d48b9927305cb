/**
 * Installs what a new machine lacks: the packages of the lock file, and Chromium for the tests. All commands of
 * package.json use this module. No package may be installed yet, so it only imports modules of Node.js.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

// Some machines set NODE_ENV to "production" for another project. npm would then skip half of the packages, and
// `npm start` would run the page as if it were built.
delete process.env.NODE_ENV
// With this variable, Node.js would send requests to this machine through a company's proxy.
delete process.env.NODE_USE_ENV_PROXY

// Settings for another test system, from the environment or from `.env.local`, are only meant for builds. All other
// commands run with the stand-in, and need its settings.
if (!process.argv[1].endsWith('build.mjs')) {
  for (const name in process.env) if (name.startsWith('VITE_TEST_')) delete process.env[name]
  // Loads the settings into the environment, which has priority over all files.
  process.loadEnvFile(join(root, 'h5_chart/.env'))
}

/** Runs a command in the project's folder. If the command fails, prints `failureHint` and ends this process. */
export function run(command, args, failureHint) {
  const { error, status } = spawnSync(command, args, { cwd: root, stdio: 'inherit' })
  if (error) throw error
  if (status === 0) return
  if (failureHint) console.error(failureHint)
  process.exit(status ?? 1)
}

/** Runs a program of an installed package. `name` is "package", or "package:program" if the names differ. */
export const runTool = (name, args, failureHint) => run(process.execPath, [programPath(name), ...args], failureHint)

function programPath(name) {
  const [packageName, programName = packageName.split('/').pop()] = name.split(':')
  const packageFolder = join(root, 'node_modules', packageName)
  const { bin: programs } = JSON.parse(readFileSync(join(packageFolder, 'package.json'), 'utf8'))
  return join(packageFolder, typeof programs === 'string' ? programs : programs[programName])
}

/** Returns the packages that a lock file lists, by their folders. */
const readLockFile = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages

/**
 * Whether all packages except optional ones are installed in the right versions, and the program of Biome runs on this
 * system. Two systems may share the project's folder.
 */
function arePackagesInstalled() {
  const installedLockFile = 'node_modules/.package-lock.json'
  if (!existsSync(join(root, installedLockFile))) return false
  const installedPackages = readLockFile(installedLockFile)
  return (
    Object.entries(readLockFile('package-lock.json')).every(
      ([folder, { version, optional }]) => folder === '' || optional || installedPackages[folder]?.version === version,
    ) && spawnSync(process.execPath, [programPath('@biomejs/biome'), '--version']).status === 0
  )
}

/** Ends this process if the project's path has a character with which the tools fail or hang without a message. */
function requirePathWithout(forbiddenCharacters) {
  const [character] = forbiddenCharacters.exec(root) ?? []
  if (!character) return
  console.error(`Please move or rename this folder. Its path contains a ${character}, and the tools can't handle that.`)
  process.exit(1)
}

export function installPackages() {
  requirePathWithout(/[#%?]/)
  if (arePackagesInstalled()) return
  console.log('Installing packages ...')
  // The options make npm install all packages of the lock file, even if the user's own settings, or those in a folder
  // above, exclude some.
  const install =
    'npm ci --include=dev --include=optional --legacy-peer-deps=false --workspaces=false --install-strategy=hoisted'
  // On Windows, npm is a script, and only a shell can start it.
  const { status } = spawnSync(install, { cwd: root, stdio: 'inherit', shell: true })
  if (status !== 0) process.exit(status ?? 1)
}

/**
 * Whether a program is a browser that starts and can open the files of the tests. A snap can't, because it has its own
 * `/tmp`. On Windows, the program isn't started: it would open a window instead of printing its version.
 */
function isUsableBrowser(file) {
  if (process.platform === 'win32') return existsSync(file)
  const { status, stdout } = spawnSync(file, ['--version'], { encoding: 'utf8' })
  return status === 0 && !stdout.includes('snap')
}

const browserNames = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** Returns the path at which Playwright installs its own Chromium. */
function playwrightChromiumPath() {
  const script = "import('playwright').then(({ chromium }) => console.log(chromium.executablePath()))"
  return spawnSync(process.execPath, ['-e', script], { cwd: root, encoding: 'utf8' }).stdout.trim()
}

function findChromium() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  const files = folders.flatMap((folder) => browserNames.map((name) => join(folder, name)))
  return files.find(isUsableBrowser) ?? [playwrightChromiumPath()].find(isUsableBrowser)
}

/**
 * Finds a Chromium for the tests, and stores its path in CHROMIUM_PATH. If there is none, installs one: tries several
 * ways that need no input, one after the other.
 */
export function installChromium() {
  requirePathWithout(/'/)
  const isRoot = process.getuid?.() === 0
  // Hides the errors of the installers. If all of them fail, the message below says what to do.
  const options = {
    cwd: root,
    stdio: ['ignore', 'inherit', 'ignore'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  }
  const runAptGet = (...args) => spawnSync('apt-get', ['-qq', ...args], options)
  const runPlaywright = (...args) => spawnSync(process.execPath, [programPath('playwright'), ...args], options)

  let path = process.env.CHROMIUM_PATH || findChromium()
  if (!path) console.log('Installing Chromium ...')
  if (!path && isRoot && existsSync('/etc/debian_version')) {
    runAptGet('update')
    // On Ubuntu, this package only refers to a snap, so the next step is needed, too.
    runAptGet('install', '-y', '--no-install-recommends', 'chromium')
    path = findChromium()
  }
  if (!path) {
    runPlaywright('install', 'chromium')
    path = findChromium()
  }
  if (!path && isRoot) {
    runPlaywright('install-deps', 'chromium')
    path = findChromium()
  }
  if (!path || !isUsableBrowser(path)) {
    console.error(
      'The tests need a Chromium that starts on this machine and is not a snap. Install one with "npx playwright install --with-deps chromium", or set CHROMIUM_PATH to the path of its program.',
    )
    process.exit(1)
  }
  process.env.CHROMIUM_PATH = path
}
