/*
 * Checks which requests the recipient, manager and send clients let through to the network, and
 * which answers reach the caller. The tests pass a session from `connect` with a fake fetch, so
 * the recorded calls show the address, headers and abort state of what was sent. A test ends the
 * session at a chosen moment by changing `signIn.isCurrent`.
 */
import { expect, it, vi } from 'vitest'
import { createContractManagerApi } from './createContractManagerApi'
import { createContractRecipientApi } from './createContractRecipientApi'
import { createContractSendApi } from './createContractSendApi'
import { createContractManagerTransport } from './managerTransport'

const ID = 'a'.repeat(24)
const LINK = { token: `${ID}.${'b'.repeat(64)}`, session: 'c'.repeat(64) }
const NO_COPIES = { items: [], nextCursor: null }

/**
 * `isCurrent` reads `signIn` on each call, so a change made during a request is seen at the next
 * check. The final slash of `apiBase` must not be doubled in the addresses.
 */
function connect(answer: (init: RequestInit) => Response | Promise<Response>) {
  const signIn = { isCurrent: true }
  const fetchImpl = vi.fn(async (_: string, init: RequestInit) => answer(init))
  return {
    signIn,
    fetchImpl,
    token: 'secret',
    apiBase: 'https://a.example/api/',
    isCurrent: () => signIn.isCurrent,
  }
}

it('sends a signer’s credentials only where they belong, and nothing else through their transport', async () => {
  const session = connect(() => Response.json({}))
  const api = createContractRecipientApi(session)
  expect(api).not.toHaveProperty('listCopies')
  // The capitals fail the test of the signing path, so this call does not reach fetch and only two
  // are recorded below.
  await expect(api.getRecipientStatus(ID.toUpperCase(), LINK)).rejects.toMatchObject({
    code: 'request_unconfirmed',
  })
  await api.getRecipientStatus(ID, LINK)
  await expect(api.getSignerIntro(ID, LINK)).rejects.toMatchObject({ code: 'invalid_intro_receipt' })
  // The status request carries token and session, the intro request the token alone, though both
  // were given the same link.
  expect(session.fetchImpl.mock.calls.map(([, { headers }]) => headers)).toEqual([
    { 'X-Contract-Signer-Token': LINK.token, 'X-Contract-Signer-Session': LINK.session },
    { 'X-Contract-Signer-Token': LINK.token },
  ])
  expect(session.fetchImpl).toHaveBeenCalledWith(
    `https://a.example/api/contracts-v1/sign/${ID}/status`,
    expect.objectContaining({ credentials: 'omit', redirect: 'error', cache: 'no-store' }),
  )
})

// The first two paths begin like an admitted one and fall only at the escape test. The next two
// are outside a manager's list, "copies" is outside a sender's, and a page number may not begin
// with zero.
it.each([
  [false, '/api/contracts-v1/copies/../../users'],
  [false, '/api/contracts-v1/copies/%2E%2E/x'],
  [false, `/api/contracts-v1/sign/${ID}`],
  [false, '/api/agora/meeting-state/room'],
  [true, '/api/contracts-v1/copies'],
  [true, '/api/rooms?page=01&limit=100&includeCopyLinkTemplate=false'],
])('keeps the session token (sending: %j) from %s', async (sending, path) => {
  const session = connect(() => Response.json({}))
  await expect(createContractManagerTransport(session, { sending }).transport(path, {})).rejects.toThrow(
    'Contracts is unavailable.',
  )
  expect(session.fetchImpl).not.toHaveBeenCalled()
})

it('shares equal library reads, and aborts one only when nobody waits for it', async () => {
  const answers: ((response: Response) => void)[] = []
  const session = connect(() => new Promise((resolve) => answers.push(resolve)))
  const api = createContractManagerApi(session)
  const room = { roomId: 'room', sessionId: 'session' }
  const leaving = new AbortController()
  const left = api.listCopies({ ...room, limit: 50 }, leaving)
  // These two want the same page as the caller above, so one fetch serves all three. The page is
  // empty, which makes the progress of the one id null.
  const staying = Promise.all([api.listCopies({ ...room, limit: 50 }), api.readSignerProgress([ID], room)])
  leaving.abort()
  await expect(left).rejects.toMatchObject({ code: 'request_aborted' })
  answers[0]?.(Response.json(NO_COPIES))
  expect(await staying).toEqual([NO_COPIES, [null]])

  const all = new AbortController()
  const both = Promise.allSettled([api.listCopies(room, all), api.listCopies(room, all)])
  all.abort()
  await both
  // Two fetches in all: the first still had callers waiting and ran to its end, the second lost
  // both and was aborted.
  expect(session.fetchImpl.mock.calls.map(([, { signal }]) => signal?.aborted)).toEqual([false, true])
})

it('hands out nothing that arrives after the session has ended', async () => {
  // The session ends while the answer is on its way. The members make it sound both as a list and
  // as a profile, so the refusals can only come from the session.
  const session = connect(() => {
    session.signIn.isCurrent = false
    return Response.json({ ...NO_COPIES, version: 0, operationEpoch: 1, entries: [] })
  })
  const api = createContractManagerApi(session)
  await expect(api.listCopies()).rejects.toMatchObject({ code: 'request_unconfirmed' })
  // The session has already ended, so this call is refused before sending, with another code than
  // the one above.
  await expect(api.listCopies()).rejects.toMatchObject({ code: 'contracts_unavailable' })
  session.signIn.isCurrent = true
  await expect(api.getSignatureProfile()).rejects.toMatchObject({ code: 'session_changed', status: 401 })
})

it.each([
  [200, {}, { accountId: ID }],
  [404, {}, null],
  [403, {}, null],
  [500, {}, { code: 'contracts_unavailable' }],
  [503, {}, { code: 'contracts_unavailable' }],
  [200, { canManage: false }, { code: 'contracts_unavailable' }],
  [200, { padding: ' '.repeat(4096) }, { code: 'contracts_unavailable' }],
])('reads availability from a %d (%#)', async (status, changes, outcome) => {
  const session = connect(() =>
    Response.json({ available: true, canManage: true, accountId: ID, ...changes }, { status }),
  )
  const answer = await createContractManagerApi(session)
    .availability()
    .catch((error: unknown) => error)
  // Wrapped in an object because `toMatchObject` does not take the bare null that a 403 or 404
  // gives.
  expect({ answer }).toMatchObject({ answer: outcome })
})

// One answer serves both endpoints. The room of another account goes; the one without an account
// stays and is called "Room". Two attendees share the id "twice", so both are left out. Page 3 of
// 3 leaves no more to load.
it('offers as signers only the account’s rooms, and only attendees whose id is theirs alone', async () => {
  const data = [
    { roomId: 'own', roomName: 'Own', account_id: ID },
    { roomId: 'shared', account_id: 'other' },
    { roomId: 'old' },
  ]
  const participants = {
    a: { participantId: 'twice' },
    b: { participantId: 'twice' },
    c: { participantId: 'gus', name: 'Gus', accountUserId: null },
    d: { participantId: 'mia', name: 'Mia', accountUserId: ID },
  }
  const snapshot = { meetingId: 'own', sessionId: 'now', participants }
  const api = createContractSendApi(
    connect(() =>
      Response.json({ success: true, data, pagination: { totalPages: 3 }, exists: true, snapshot }),
    ),
  )
  expect(await api.listRooms({ accountId: ID, page: 3 })).toEqual({
    rooms: [
      { roomId: 'own', name: 'Own' },
      { roomId: 'old', name: 'Room' },
    ],
    hasMore: false,
  })
  expect((await api.getAttendees({ roomId: 'own' })).participants).toMatchObject([
    { name: 'Gus', guest: true },
    { name: 'Mia', guest: false },
  ])
})
