/** Runs before every script of package.json, in words that the oldest Node.js understands. `engines` there says the same. */
const [major, minor] = process.versions.node.split('.').map(Number)
const oldest = { 20: 19, 22: 12 }
if (major < 24 && !(minor >= oldest[major])) {
  console.error(
    `This needs Node.js 20.19, 22.12, 24 or later, not ${process.versions.node}: nodejs.org has a newer one.`,
  )
  process.exit(1)
}
