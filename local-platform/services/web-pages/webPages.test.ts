/*
 * Drives the web page proxy mostly through its HTTP routes, with foreign sites played by faults
 * that `site` sets for an address. A test typically sets up its sites, fetches a token with
 * `hostsToken` and passes both address and token to `ask`, since the check and page routes admit
 * no request without a sign-in or a token. Address ranges, unpacking, shared loads and the memory
 * limit are tested by calling their functions directly. Tests about expiry move the platform's
 * clock instead of waiting.
 */
import { Readable } from 'node:stream'
import { gzipSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import { limitLoading } from './limitLoading'
import { readPage } from './openPage'
import { isPublicAddress } from './publicAddresses'
import { shareLoads } from './shareLoads'

const test = startLiveTest()
const SHOP = 'https://shop.example.com/'

const site = (url: string, page: object) => test.fault({ switch: 'webPage', url, ...page })
/**
 * `URLSearchParams` escapes the address, so odd hosts and characters in it reach the route
 * unchanged.
 */
const ask = (route: 'check-embed' | 'page', url: string, pt: string) =>
  test.platform.call('GET', `/api/proxy/${route}?${new URLSearchParams({ url, pt })}`)
/**
 * This token names a person and no site, so it opens any public address for ten minutes.
 */
const hostsToken = async (): Promise<string> =>
  (await test.platform.call('GET', '/api/proxy/token', { token: await test.platform.signIn() })).body.token

it('tells public addresses from all others', () => {
  const own = [
    '127.0.0.1',
    '0.0.0.0',
    '10.1.2.3',
    '172.31.0.1',
    '192.168.1.1',
    '169.254.169.254',
    '100.64.0.1',
  ]
  const ownV6 = ['::1', '::', 'fe80::1', 'fd00::1', '::ffff:127.0.0.1', '64:ff9b::7f00:1', '2002:7f00:1::']
  expect([...own, ...ownV6, 'example.com'].filter(isPublicAddress)).toEqual([])
  expect(['93.184.215.14', '172.32.0.1', '2606:4700::1111'].every(isPublicAddress)).toBe(true)
})

it('opens nothing private: not by address, not by name, not by redirect', async () => {
  const pt = await hostsToken()
  const { port } = new URL(test.platform.origin)
  const targets =
    '127.0.0.1 127.1 0 2130706433 0x7f.1 0177.0.0.1 １２７。0。0。1 %31%32%37.0.0.1 [::] [::127.0.0.1] [::ffff:127.0.0.1] localhost shop.example.com@localhost'
      .split(' ')
      .map((host) => `https://${host}:${port}/`)
  // Each target also gets a public address that redirects to it, so the first page may be asked
  // and only the next step is refused.
  const detours = targets.map((_, index) => `${SHOP}${index}`)
  for (const [index, location] of targets.entries())
    await site(`${SHOP}${index}`, { status: 302, headers: { location } })
  for (const url of [...targets, ...detours, test.platform.origin, 'file:///etc/passwd']) {
    // The address stands in both pairs so that a failed comparison shows which one got through.
    expect([url, (await ask('check-embed', url, pt)).body.code]).toEqual([url, 'unsafe_target'])
    expect([url, (await ask('page', url, pt)).status]).toEqual([url, 400])
  }
})

it('tells what a page answers after its redirects, but follows none to plain HTTP', async () => {
  const pt = await hostsToken()
  await site(SHOP, { status: 301, headers: { location: '/en' } })
  await site(`${SHOP}en`, { headers: { 'x-frame-options': 'DENY' } })
  // The check still reports the plain HTTP address as the final one, while `loadPage` turns a
  // status of 300 or more into a 502.
  await site(`${SHOP}old`, { status: 302, headers: { location: 'http://shop.example.com/' } })
  expect((await ask('check-embed', SHOP, pt)).body).toMatchObject({
    status: 200,
    finalUrl: `${SHOP}en`,
    xFrameOptions: 'DENY',
  })
  expect((await ask('check-embed', `${SHOP}old`, pt)).body.finalUrl).toBe('http://shop.example.com/')
  expect((await ask('page', `${SHOP}old`, pt)).status).toBe(502)
})

it('serves a page without an origin, and without its own headers', async () => {
  const pt = await hostsToken()
  const headers = { 'x-frame-options': 'DENY', 'set-cookie': 'session=theirs' }
  await site(SHOP, { headers, body: '<!DOCTYPE html><h1>Café</h1>' })
  // A 429 keeps its status and its wait, unlike other refusals of a site, which become a 502.
  await site(`${SHOP}busy`, { status: 429, headers: { 'retry-after': '7' } })
  const [page, busy] = [await ask('page', SHOP, pt), await ask('page', `${SHOP}busy`, pt)]
  expect(page.body).toMatch(/^<!DOCTYPE html><base href="https:\/\/shop.example.com\/">.*<h1>Café<\/h1>$/s)
  expect(Object.keys(headers).filter((name) => page.headers.has(name))).toEqual([])
  expect(busy.body).toContain('{"type":"halvo-web-proxy-error","status":429,"retryAfter":7}')
  for (const answer of [page, busy])
    expect(answer.headers.get('content-security-policy')).toMatch(/^sandbox (?!.*same-origin)/)
})

it('shows a foreign page only in frames, and not as a page of the platform', async () => {
  const pt = await hostsToken()
  await site(SHOP, { body: 'Sign in to Halvo Studio' })
  const openAs = (dest: string) =>
    test.platform.call('GET', `/api/proxy/page?${new URLSearchParams({ url: SHOP, pt })}`, {
      headers: { 'Sec-Fetch-Dest': dest },
    })
  expect((await openAs('iframe')).body).toContain('Sign in')
  const alone = await openAs('document')
  expect(alone.status).toBe(403)
  expect(alone.body).not.toContain('Sign in')
})

it('never serves a foreign script or style sheet as one of ours', async () => {
  const pt = await hostsToken()
  // The last value holds two types joined by a comma. Browsers may go by the later one, so a look
  // at the beginning alone would let a script pass.
  for (const [index, type] of ['text/javascript', 'text/css', 'text/plain;a=b, text/javascript'].entries()) {
    await site(`${SHOP}${index}`, { headers: { 'content-type': type }, body: 'steal()' })
    expect((await ask('page', `${SHOP}${index}`, pt)).headers.get('content-type')).toBe(
      'text/plain; charset=utf-8',
    )
  }
})

it('lets people follow the links of a page for longer than its own token lasts, but only on that site', async () => {
  await site(SHOP, {})
  await site(`${SHOP}next`, { body: 'The next page' })
  const page = await ask('page', SHOP, await hostsToken())
  // The token is read from the script that the proxy puts into the page, as a browser would use
  // it.
  const linksToken = /'pt', '([^']+)'/.exec(page.body)?.[1] ?? ''
  // Eleven minutes are 660 seconds: past the 600 of the page's token, far within the 12 hours of
  // the links token.
  await test.moveClock(11 * 60_000)
  expect((await ask('page', `${SHOP}next`, linksToken)).body).toContain('The next page')
  // No page is set up for this site, because `admit` compares the sites before anything is loaded.
  expect((await ask('page', 'https://other.example.com/', linksToken)).status).toBe(401)
})

it('gives up on a page that is too large once unpacked', async () => {
  // Zeros shrink to a tiny fraction of their 20 MiB, so a limit on the received bytes alone would
  // not stop this.
  const body = Readable.from([gzipSync(Buffer.alloc(20 * 2 ** 20))])
  await expect(
    readPage({ url: new URL(SHOP), status: 200, headers: { 'content-encoding': 'gzip' }, body }),
  ).rejects.toThrow('too large')
})

it('lets guests load the site that is on stage, and no other, for a while', async () => {
  await site(SHOP, {})
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  await hana.ask('meeting-state:element-add', {
    element: { id: 'web', type: 'web_overlay', data: { url: SHOP } },
  })
  const shared = (await gus.next('meeting-state:element-added')).data._webProxyToken
  const statusOf = async (url: string, pt: string) => (await ask('check-embed', url, pt)).status
  expect(await statusOf(SHOP, shared)).toBe(200)
  expect(await statusOf('https://other.example.com/', shared)).toBe(401)
  expect(await statusOf(SHOP, '')).toBe(401)
  // A proxy token doesn't count as a sign-in, so a guest can't trade it for one without a site.
  expect((await test.platform.call('GET', '/api/proxy/token', { token: shared })).status).toBe(401)

  await test.moveClock(11 * 60_000)
  expect(await statusOf(SHOP, shared)).toBe(401)
  // The request names another site, yet the new token opens the one on stage: the address a guest
  // sends doesn't decide.
  const renew = () =>
    gus.ask('meeting-state:web-overlay-token', { elementId: 'web', url: 'https://other.example.com/' })
  expect(await statusOf(SHOP, (await renew()).token)).toBe(200)
  await hana.ask('meeting-state:element-remove', { elementId: 'web' })
  expect((await renew()).token).toBeUndefined()
})

it('loads a page once for a whole room, and only a few at once for one person', async () => {
  const loaded: string[] = []
  const loadFor = shareLoads(async ({ id }, { address }: { address: string }) => {
    loaded.push(`${id} ${address}`)
    // The wait keeps a load unfinished while the others ask; without it they might not overlap.
    await new Promise((resolve) => setTimeout(resolve, 10))
    return address
  })
  const load = (id: string, wanted: { address: string }) => loadFor({ id, ip: '192.0.2.1' }, wanted)
  const room = await Promise.all(
    Array.from({ length: 50 }, (_, guest) => load(`${guest}`, { address: SHOP })),
  )
  expect(new Set(room)).toEqual(new Set([SHOP]))
  // The first guest's load is stored before the second asks, so the other 49 wait for it and count
  // for nobody.
  expect(loaded).toEqual([`0 ${SHOP}`])
  // Not awaited yet, so that Gus loads while Mallory's ten places are taken. Of her 30 different
  // pages, 20 are refused.
  const many = Promise.allSettled(
    Array.from({ length: 30 }, (_, page) => load('Mallory', { address: `${SHOP}${page}` })),
  )
  expect(await load('Gus', { address: SHOP })).toBe(SHOP)
  expect((await many).filter(({ status }) => status === 'fulfilled')).toHaveLength(10)
  // Finished loads give their places back.
  expect(await load('Mallory', { address: SHOP })).toBe(SHOP)
})

it('stops the loading of pages where most of the memory is needed, and nobody else’s', async () => {
  const loadUpTo100 = limitLoading(100)
  const load = (ip: string, bytes: number) =>
    loadUpTo100({ ip, timeoutMs: 10_000 }, async ({ signal, add }) => {
      for (let read = 0; read < bytes; read += 10) {
        add(10)
        await new Promise((resolve) => setTimeout(resolve, 1))
        // A load that is told to stop ends here, so the signal is checked after every wait.
        signal.throwIfAborted()
      }
      return bytes
    })
  // Ten loads of 40 want 400 in total where 100 are allowed, so some must be stopped, but not all
  // of them.
  const many = Promise.allSettled(Array.from({ length: 10 }, () => load('192.0.2.66', 40)))
  expect(await load('192.0.2.1', 30)).toBe(30)
  const statuses = (await many).map(({ status }) => status)
  expect(new Set(statuses)).toEqual(new Set(['fulfilled', 'rejected']))
  // Using the full 100 works only if the finished and the stopped loads have given back what they
  // had added.
  expect(await load('192.0.2.66', 100)).toBe(100)
})
