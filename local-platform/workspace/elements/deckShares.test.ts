/*
 * Tests links to decks end to end on a live local platform: a host uploads a PDF, makes an element
 * and a link to it, and visitors then open that link without signing in. Every test starts from
 * shareDeck, which hands back the answer to the link's creation unchecked, so that refusals can be
 * tested with it too. What the host sees is read back through the list of active links.
 */
import { randomBytes } from 'node:crypto'
import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'

const test = startLiveTest()
const SHARES = '/api/entities/shared-presentation'

/**
 * The fields are spread last into the request for the link, so a test can override any default,
 * the deck's id and the code included.
 */
async function shareDeck(fields: object = {}) {
  const { platform } = test
  const token = await platform.signIn()
  const asHost = (method: string, path: string, body?: object) => platform.call(method, path, { token, body })
  const form = new FormData()
  form.append('file', new Blob(['%PDF-1.7'], { type: 'application/pdf' }), 'deck.pdf')
  const upload = { method: 'POST', headers: { Authorization: `Bearer ${token}` }, body: form }
  const file = (await (await fetch(`${platform.origin}/api/upload/single`, upload)).json()) as {
    file_url: string
  }
  const data = { fileUrl: file.file_url, fileType: 'pdf', notes: ['Secret note'] }
  const deck = (await asHost('POST', '/api/entities/element', { type: 'presentation', name: 'Plans', data }))
    .body
  // Sixteen random bytes make 22 characters in base64url, the shortest code that the route
  // accepts.
  const code = randomBytes(16).toString('base64url')
  const made = await asHost('POST', SHARES, {
    presentation_id: deck.id,
    share_code: code,
    never_expires: true,
    ...fields,
  })
  const path = `/api/shared-presentations/${code}`
  const open = (password = '', viewerId = '') =>
    platform.call('POST', `${path}/access`, { body: { password, viewerId } })
  const active = async () =>
    (await asHost('GET', `${SHARES}?presentation_id=${String(deck.id)}&is_active=true`)).body
  return { asHost, deck, file, made, path, open, active }
}

type Shared = Awaited<ReturnType<typeof shareDeck>>

it('sends the file only after the password, counts the view, and hides hash, notes and stored address', async () => {
  const { made, path, open, file, active } = await shareDeck({ has_password: true, password: 'open sesame' })
  expect((await test.platform.call('GET', path)).body).toEqual({
    success: true,
    share: { name: 'Plans' },
    requires_password: true,
  })
  expect((await open('guess')).status).toBe(403)
  expect((await test.platform.call('GET', `${path}/files/0`)).status).toBe(404)
  const { body } = await open('open sesame')
  // The end of the stored address is enough to recognise the file, whatever host or path stands
  // before it.
  expect(JSON.stringify(body)).not.toMatch(new RegExp(`Secret note|${file.file_url.slice(-36)}`))
  expect(await active()).toMatchObject([{ viewCount: 1, hasPassword: true }])
  expect(JSON.stringify([made.body, await active()])).not.toMatch(/scrypt|sesame/)
  // A full hall may open the link at the same moment: thirty right passwords all pass, although
  // only ten tries a minute are allowed.
  const hall = await Promise.all(Array.from({ length: 30 }, () => open('open sesame')))
  expect(new Set(hall.map(({ status }) => status))).toEqual(new Set([200]))
  // The right passwords above have not used up the allowance: of twelve wrong guesses ten are
  // still judged, and the last two are turned away with 429.
  const tries = await Promise.all(Array.from({ length: 12 }, (_, index) => open(`guess ${index}`)))
  expect(tries.filter(({ status }) => status === 429)).toHaveLength(2)
})

it('tells the host when a link shows an earlier file than the deck has', async () => {
  const { asHost, deck, active } = await shareDeck()
  expect(await active()).toMatchObject([{ isOutdated: false }])
  // Only the element gets a new address. The link keeps the one it was made with, and that
  // difference makes it outdated.
  await asHost('PUT', `/api/entities/element/${String(deck.id)}`, {
    data: { ...deck.data, fileUrl: 'https://files.example.com/new.pdf' },
  })
  expect(await active()).toMatchObject([{ isOutdated: true }])
})

it('counts each browser once a day, however often it loads the page', async () => {
  const { open, active } = await shareDeck()
  // Four loads by two browsers: the second "a" and the second "b" add nothing, which leaves a
  // count of 2.
  for (const viewerId of ['a', 'a', 'b', 'b']) await open('', viewerId)
  expect(await active()).toMatchObject([{ viewCount: 2 }])
})

it.each<[string, (shared: Shared) => unknown]>([
  ['revoked', ({ asHost, made }) => asHost('PUT', `${SHARES}/${String(made.body.id)}`, { is_active: false })],
  ['run out', () => test.platform.call('POST', '/local/clock', { body: { aheadMs: 61_000 } })],
  ['of a deleted deck', ({ asHost, deck }) => asHost('DELETE', `/api/entities/element/${String(deck.id)}`)],
])('a link that is %s answers like an unknown one, also at the address of its file', async (_, end) => {
  // The link lives for 60 seconds, so moving the clock ahead by 61 ends it without waiting.
  const shared = await shareDeck({
    never_expires: false,
    expires_at: new Date(Date.now() + 60_000).toISOString(),
  })
  // Fetched once while the link is open, so the 404 for this same address further down can only
  // come from the end of the link.
  const { fileUrl } = (await shared.open()).body.presentation as { fileUrl: string }
  expect(await (await fetch(fileUrl)).text()).toBe('%PDF-1.7')
  await end(shared)
  const unknown = await test.platform.call('GET', '/api/shared-presentations/unknown')
  expect((await test.platform.call('GET', shared.path)).body).toEqual(unknown.body)
  expect([(await shared.open()).status, (await fetch(fileUrl)).status]).toEqual([404, 404])
  // Holds for an empty list and also for the refusal that a deleted deck gives, which is no list
  // at all.
  expect(await shared.active()).not.toHaveProperty('0')
})

it.each([
  ['no moment of expiry', { never_expires: false }, 400],
  ['a short code', { share_code: 'abc' }, 400],
  ['an empty password', { has_password: true }, 400],
  ['a deck that is not the caller’s', { presentation_id: 'a'.repeat(24) }, 404],
])('refuses a link with %s', async (_, fields, status) => {
  expect((await shareDeck(fields)).made.status).toBe(status)
})
