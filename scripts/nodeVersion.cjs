/**
 * Checks the version of Node.js before each command of package.json. Uses only old syntax, so that it also runs in the
 * versions that it refuses. `engines` in package.json has the same versions.
 */
const [major, minor] = process.versions.node.split('.').map(Number)
const minMinorVersions = { 20: 19, 22: 12 }
if (major < 24 && !(minor >= minMinorVersions[major])) {
  console.error(
    `This project needs Node.js 20.19, 22.12, 24 or later. You have ${process.versions.node}. Get a newer version from nodejs.org.`,
  )
  process.exit(1)
}
