/*
 * Checks which file of a build an address leads to, and what the protocol handler answers for it.
 * The build is a real temporary folder with files, a folder and links, so the path checks run
 * against the file system itself. The table calls resolveDistPath directly, while the last test
 * sends requests through a test shell.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestShell } from '../testing/startTestShell'
import { resolveDistPath } from './resolveDistPath'

const folder = mkdtempSync(join(tmpdir(), 'halvo-scheme-'))
/**
 * One level below the temporary folder, so that there is room for files which exist but lie
 * outside the build.
 */
const distDir = join(folder, 'dist')
const INDEX = join(distDir, 'index.html')

beforeAll(() => {
  // The folder exists and has an extension, so only the check for a regular file can turn it down.
  mkdirSync(join(distDir, 'assets/folder.js'), { recursive: true })
  writeFileSync(INDEX, '<html><head><script>boot()</script></head></html>')
  writeFileSync(join(distDir, 'assets/app.js'), '')
  writeFileSync(join(distDir, 'a b.png'), '')
  writeFileSync(join(folder, 'secret.js'), '')
  // Its full path starts with the same characters as distDir. A plain comparison of prefixes would
  // take it for a part of the build.
  writeFileSync(join(folder, 'dist-secret.js'), '')
  symlinkSync(join(folder, 'secret.js'), join(distDir, 'assets/link.js'))
  // As text, out/secret.js lies inside the build; only the resolved path shows that it does not.
  symlinkSync(folder, join(distDir, 'out'))
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const APP = 'halvo-studio://app'

test.each([
  ['the start page', APP, INDEX],
  ['the start page with a slash', `${APP}/`, INDEX],
  ['a route', `${APP}/Dashboard?tab=desktop`, INDEX],
  ['a file', `${APP}/assets/app.js?v=1#x`, join(distDir, 'assets/app.js')],
  ['a file with a blank in its name', `${APP}/a%20b.png`, join(distDir, 'a b.png')],
  ['a missing asset', `${APP}/assets/gone.js`, null],
  ['a missing icon', `${APP}/favicon.ico`, null],
  ['a missing picture elsewhere', `${APP}/gone.png`, INDEX],
  ['a folder that looks like a file', `${APP}/assets/folder.js`, null],
  ['another host', 'halvo-studio://other/assets/app.js', INDEX],
  ['no address at all', 'nonsense', INDEX],
  ['a broken encoding', `${APP}/assets/%E0%A4%A.js`, INDEX],
  ['dots that lead out', `${APP}/../secret.js`, INDEX],
  ['encoded dots and slashes', `${APP}/assets/%2e%2e%2f%2e%2e%2fsecret.js`, INDEX],
  ['a neighbor whose name begins alike', `${APP}/..%2Fdist-secret.js`, INDEX],
  ['a link that leads out', `${APP}/assets/link.js`, null],
  ['a way through a linked folder', `${APP}/out/secret.js`, INDEX],
  ['a zero byte', `${APP}/assets/app.js%00.js`, null],
  ['a path that no file can have', `${APP}/assets/${'a'.repeat(100_000)}.js`, null],
])('%s', (_, address, file) => {
  expect(resolveDistPath(distDir, address)).toBe(file)
})

test('the page comes with the settings of this build and a policy that knows its scripts', async () => {
  const shell = await startTestShell({ distDir, settings: { API_URL: 'http://127.0.0.1:3000/api' } })
  const answer = await shell.protocol.serve(new Request(`${APP}/Dashboard`))
  expect(await answer.text()).toContain('"API_URL":"http://127.0.0.1:3000/api"')
  const policy = answer.headers.get('Content-Security-Policy')
  // The hash covers the exact text between the script tags written in beforeAll, so both have to
  // change together.
  expect(policy).toContain(`'sha256-${createHash('sha256').update('boot()').digest('base64')}'`)
  expect(policy).toMatch(/connect-src [^;]*http:\/\/127\.0\.0\.1:3000/)

  const file = await shell.protocol.serve(new Request(`${APP}/assets/app.js`))
  // The test shell answers with the file's address as the body, which shows what the handler asked
  // for.
  expect(await file.text()).toBe(pathToFileURL(join(distDir, 'assets/app.js')).href)
  expect((await shell.protocol.serve(new Request(`${APP}/assets/link.js`))).type).toBe('error')
})
