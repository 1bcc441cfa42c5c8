import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { hashOfScript } from '../local-platform/ground/web/serveWebPages'
import { readOwnSettings } from '../local-platform/readOwnSettings'
import { explainAndExit } from '../local-platform/runFromCommandLine'
import { type BuildSettings, withPageSettings } from '../protocol/buildSettings'
import { inlineScriptsOf, pageHeaders } from '../protocol/contentPolicy'
import { buildPages } from './ensureBuild'

/**
 * Builds the web application for another platform: `release/web/`, with the settings of
 * `HALVO_SETTINGS` in its index page, and `release/headers.json`, with the headers for that page.
 */
const folder = resolve('release')
const webFolder = join(folder, 'web')
const indexFile = join(webFolder, 'index.html')
const settings = readSettings()

rmSync(folder, { recursive: true, force: true })
if (!buildPages(webFolder, { hasDevPages: false })) process.exit(1)

const page = withPageSettings(readFileSync(indexFile, 'utf8'), settings)
writeFileSync(indexFile, page)
const facts = {
  inlineScriptHashes: inlineScriptsOf(page).map(hashOfScript),
  hasVendorMedia: Boolean(settings.AGORA_APP_ID),
}
const headers = Object.fromEntries(
  // Other sites may show an event's page in a frame.
  ['/', '/EventLanding'].map((pathname) => [pathname, pageHeaders({ ...facts, pathname })]),
)
writeFileSync(join(folder, 'headers.json'), `${JSON.stringify(headers, null, 2)}\n`)
console.log(`\nFiles to serve      ${webFolder}\nHeaders of the page ${join(folder, 'headers.json')}\n`)

function readSettings(): BuildSettings {
  try {
    return readOwnSettings()
  } catch (error) {
    return explainAndExit(error)
  }
}
