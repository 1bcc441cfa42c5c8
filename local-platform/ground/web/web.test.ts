/*
 * Requests pages and files from a running platform whose build is a small temporary folder with
 * one script and an index page. The tests share that folder and platform, and their order matters:
 * the one that overwrites the index page has to come after those that look for "Studio". The last
 * test needs no platform and calls the page packer directly.
 */
import { createHash } from 'node:crypto'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { get, type IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { openPagePacker } from './packTexts'

/**
 * The policy's hash covers the exact text between the script tags, so the page and the expected
 * hash are both made from this constant.
 */
const BOOT = 'document.documentElement.className = "dark"'
let folder: string
let platform: TestPlatform

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'halvo-dist-'))
  await mkdir(join(folder, 'assets'))
  await writeFile(join(folder, 'assets', 'main-abc.js'), 'export {}')
  await writeFile(
    join(folder, 'index.html'),
    `<html><head><script>${BOOT}</script></head><body>Studio</body></html>`,
  )
  platform = await startTestPlatform({ distFolder: folder })
})
afterAll(async () => {
  await platform.stop()
  await rm(folder, { recursive: true })
})

it('answers any page address with the index page, which may run only its own scripts', async () => {
  const page = await platform.call('GET', '/demo?x=1')
  expect(page.body).toContain('Studio')
  expect(page.body).toContain(`"PUBLIC_APP_ORIGIN":"${platform.origin}"`)
  const hash = createHash('sha256').update(BOOT).digest('base64')
  expect(page.headers.get('content-security-policy')).toContain(`'sha256-${hash}'`)
})

// A missing file under `/assets/` gets 404, while other unknown addresses get the index page.
// `/..%2f..%2fplatform.db` is decoded and normalized to `/platform.db`, which the build doesn't
// hold and whose ending isn't one of a web file. `/100%` can't be decoded, so it counts as no file
// either.
it.each([
  ['/assets/main-abc.js', 200, 'export {}'],
  ['/assets/main-old.js', 404, 'no such file'],
  ['/api/unknown', 404, 'no such address'],
  ['/local/unknown', 404, 'no such address'],
  ['/..%2f..%2fplatform.db', 200, 'Studio'],
  ['/100%', 200, 'Studio'],
  ['/api/100%', 400, ''],
])('answers %s with %i', async (path, status, text) => {
  const answer = await platform.call('GET', path)
  expect(answer.status).toBe(status)
  expect(JSON.stringify(answer.body)).toContain(text)
})

it("lets browsers keep a build's files forever, and sends them compressed", async () => {
  const file = await platform.call('GET', '/assets/main-abc.js', { headers: { 'accept-encoding': 'br' } })
  expect(file.body).toBe('export {}')
  expect(file.headers.get('content-encoding')).toBe('br')
  expect(file.headers.get('cache-control')).toContain('immutable')
  // With no encoding that the packer knows, the file is sent as it is, but the caching header must
  // stay the same.
  const plain = await platform.call('GET', '/assets/main-abc.js', {
    headers: { 'accept-encoding': 'identity' },
  })
  expect([plain.body, plain.headers.get('content-encoding')]).toEqual(['export {}', null])
  expect(plain.headers.get('cache-control')).toContain('immutable')
})

it("redirects the machine's other name to the one address that files and sessions have", async () => {
  const port = new URL(platform.origin).port
  // A request by hand: fetch may not choose its host.
  const answer = await new Promise<IncomingMessage>((resolve) =>
    get({ host: '127.0.0.1', port, path: '/demo?a=1', headers: { host: `localhost:${port}` } }, resolve),
  )
  // The query has to survive the redirect.
  expect([answer.statusCode, answer.headers.location]).toEqual([302, `${platform.origin}/demo?a=1`])
})

it('notices a new build without a restart', async () => {
  // Writing the file gives it a new modification time, which makes the page source read it again.
  await writeFile(join(folder, 'index.html'), '<html><head></head><body>Newer</body></html>')
  expect((await platform.call('GET', '/')).body).toContain('Newer')
})

it('packs the page once for everybody, however many open it', async () => {
  const pack = openPagePacker()
  // Both calls start before either has finished, so they must share one pending result. The second
  // also accepts gzip, but Brotli is preferred whatever the order in the header.
  const [first, second] = await Promise.all([pack('A page', 'br'), pack('A page', 'gzip, br')])
  // `toBe` compares identity: equal bytes from a second compression would fail here.
  expect(second?.content).toBe(first?.content)
  expect((await pack('A newer page', 'br'))?.content).not.toEqual(first?.content)
})
