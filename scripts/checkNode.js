// Runs before everything else, also in a Node.js that is too old for the rest: it holds no newer syntax.
import { existsSync, readFileSync } from 'node:fs'

const wanted = JSON.parse(readFileSync('package.json', 'utf8')).engines.node.replace('>=', '')
const [major, minor] = process.versions.node.split('.').map(Number)
const [leastMajor, leastMinor] = wanted.split('.').map(Number)

if (major < leastMajor || (major === leastMajor && minor < leastMinor)) {
  stop(`This needs Node.js ${wanted} or later, and here is ${process.versions.node}. See https://nodejs.org`)
}
if (!existsSync('node_modules/tsx')) stop('The packages are missing. Run this first: npm ci')

function stop(reason) {
  console.error(`\n${reason}\n`)
  process.exit(1)
}
