/*
 * Tests the console's data layer over a faked API: pausing refused reads, request keys for
 * creations, the check of the session, and changes that must not overwrite a colleague's work.
 * Most tests share one client for the user 'me', whose token is set anew before each. The fake
 * returns the list of requests it received, and many tests judge by that list what was sent, how
 * often and with which body.
 */
import { QueryClient, useQueryClient } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { recordOf } from '@protocol/fields'
import { normalizeRoomPreset } from '@protocol/presets/roomPreset'
import { normalizeScheduledSession } from '@/dashboard/sessions/webinarStarts'
import { logger } from '@/lib/logging/logger'
import { accessMayHaveChanged } from '@/lib/session/accessChanges'
import { clearAuthStore, getAuthToken, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { ACCOUNT_CHANGED_MESSAGE, ensureConsoleSessionToken } from '../access/sessionGuard'
import { useWorkspace, type Workspace, WorkspaceProvider } from '../access/WorkspaceProvider'
import { createConsoleClient } from './consoleClient'
import { toConsoleRooms } from './consoleRoom'
import { brandKitOperations } from './library'
import { presetOperations } from './presets'
import { roomOperations } from './roomOperations'
import { buildRoomSavePayload } from './roomSavePayload'
import { markSessionEnded } from './sessions'
import { teamOperations } from './team'

const me = { id: 'me' }
// The mock is hoisted above `me`, which works because `me` is read only when `useAuth` is called.
// One shared object also keeps the user's identity the same between renders.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: me }) }))

const cache = new QueryClient()
const client = createConsoleClient({ userId: 'me', accountId: 'a', cache })
const rooms = roomOperations({ client, user: { id: 'me' } })

beforeEach(() => {
  // The shared client checks before each change that the token belongs to 'me'; without this line
  // the changes below would not reach the fake API as that user.
  setAuthToken(tokenOf('me'))
  vi.spyOn(logger, 'error').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

test('a read that was refused five times pauses for a minute; server faults do not count', async () => {
  // Only the date is faked, so promises and real timers in the request go on as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  // The refusals count 1, 2, then the 500 neither adds nor resets, then 3, 4, 5, which starts the
  // pause.
  const statuses = [403, 403, 500, 403, 403, 403]
  const sent = fakeApi({
    'GET /x': () => refusal(statuses.shift() ?? 200, { message: 'No', errors: ['', 'No', 'Why'] }),
  })
  // The empty reason and the one that repeats the message are left out, so 'No' with ['', 'No',
  // 'Why'] reads 'No: Why'.
  while (statuses.length > 0) await expect(client.read('/x')).rejects.toThrow('No: Why')
  await expect(client.read('/x')).rejects.toMatchObject({ circuitOpen: true, status: 403 })
  // Still six: the seventh read was refused on the spot, without a request.
  expect(sent).toHaveLength(6)
  // The pause ends at exactly 60,000 ms, as the block holds only while the time is less than its
  // end. The statuses are used up by then, so the fake answers 200.
  vi.advanceTimersByTime(60_000)
  await expect(client.read('/x')).resolves.toBeDefined()
})

test('somebody who is promoted reads at once what was refused before', async () => {
  let status = 403
  fakeApi({ 'GET /y': () => refusal(status) })
  for (let count = 0; count < 5; count += 1) await expect(client.read('/y')).rejects.toThrow()
  status = 200
  // Five refusals have started the pause, so without this signal the next read would fail although
  // the server now allows it.
  accessMayHaveChanged.emit()
  await expect(client.read('/y')).resolves.toBeDefined()
})

test('a save that a web page answers has failed', async () => {
  fakeApi({ 'POST /rooms': () => refusal(200, {}, { 'Content-Type': 'text/html' }) })
  await expect(rooms.createRoom({ roomName: 'A' })).rejects.toThrow('Request failed')
})

test('a room whose answer was lost is asked for again under the same key, so that there is one', async () => {
  // The 502 stands for a lost answer: the room may exist, but the client cannot know.
  const answers = [refusal(502), { success: true }]
  const sent = fakeApi({ 'POST /rooms': () => answers.shift() ?? { success: true } })
  await expect(rooms.createRoom({ roomName: 'A' })).rejects.toThrow()
  for (const roomName of ['A', 'A']) await rooms.createRoom({ roomName })
  const [lost, again, another] = sent.map(({ body }) => (body as { requestKey: string }).requestKey)
  // The key of a path and body is kept until a creation succeeds. The second request repeats the
  // lost one's key, and the third, equal in content, gets a new key because it means another room.
  expect([again === lost, another === lost]).toEqual([true, false])
})

// The keys live inside the console client, so this holds only if the provider keeps the same
// client through a failed read of the account.
test('the same holds when the workspace cannot be read in between', async () => {
  let isDown = false
  const whileUp = (answer: object) => () => (isDown ? refusal(502) : answer)
  const sent = fakeApi({
    'GET /team/account': whileUp({ data: { id: 'a' } }),
    'POST /rooms': whileUp({ success: true }),
    '*': () => ({}),
  })
  const { result } = renderHook(() => ({ workspace: useWorkspace(), queries: useQueryClient() }), {
    wrapper: ({ children }) => (
      <WithQueries>
        <WorkspaceProvider>{children}</WorkspaceProvider>
      </WithQueries>
    ),
  })
  await waitFor(() => expect(result.current.workspace.account).not.toBeNull())
  // Reads `result.current` at each call, so the second creation uses the workspace of the latest
  // render.
  const create = () => roomOperations(result.current.workspace).createRoom({ roomName: 'A' })
  isDown = true
  await expect(create()).rejects.toThrow()
  await act(() => result.current.queries.refetchQueries({ queryKey: ['account'] }))
  // Proves that the read in between did fail; otherwise the test could pass without its own
  // condition.
  expect(result.current.queries.getQueryState(['account'])?.status).toBe('error')
  isDown = false
  await create()
  const keys = sent.filter(({ method }) => method === 'POST').map(({ body }) => recordOf(body).requestKey)
  expect(keys).toEqual([keys[0], keys[0]])
})

test('the open page of somebody who joins a team on another device shows that workspace', async () => {
  const email = 'me@example.com'
  // The fake answers with whatever this variable holds at the time, so the new value further down
  // plays the move into the team.
  let account = { id: 'own', owner_email: email }
  fakeApi({
    'GET /auth/profile': () => ({ success: true, user: { id: 'me', email } }),
    'GET /team/account': () => ({ data: account }),
    'GET /team/me': () => ({ success: true, data: { role: 'cohost', all_rooms: true, room_ids: [] } }),
  })
  const { result } = renderHook(useWorkspace, {
    wrapper: ({ children }) => (
      <WithQueries>
        <WorkspaceProvider>{children}</WorkspaceProvider>
      </WithQueries>
    ),
  })
  await waitFor(() => expect(result.current.access.isOwner).toBe(true))
  account = { id: 'team', owner_email: 'host@example.com' }
  act(() => accessMayHaveChanged.emit(true))
  await waitFor(() => expect(result.current.access).toMatchObject({ isOwner: false, hasAllRooms: true }))
  expect(result.current.account?.id).toBe('team')
})

test('a webinar that a colleague has moved to a later time is not marked as ended', async () => {
  const at = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  const id = 'b'.repeat(24)
  // The page shows a start five minutes ago, while the server's copy says in an hour. The stored
  // session has to be read before it is marked, and the change is given up without a PUT.
  const shown = normalizeScheduledSession({ id, session_type: 'webinar', scheduled_start: at(-5) })
  let start = at(60)
  const sent = fakeApi({
    [`GET /entities/scheduled-meeting/${id}`]: () => ({ ...shown, scheduled_start: start }),
    [`PUT /entities/scheduled-meeting/${id}`]: () => ({}),
  })
  const changes = () => sent.filter(({ method }) => method === 'PUT')
  await expect(markSessionEnded(client, shown)).rejects.toThrow('moved')
  expect(changes()).toEqual([])
  start = at(-5)
  await markSessionEnded(client, shown)
  expect(changes()).toHaveLength(1)
})

test('a colleague whose rooms are edited keeps the room of a webinar that they have planned meanwhile', async () => {
  const sent = fakeApi({
    'GET /team/members': () => ({ data: [{ id: 'ada', room_ids: ['board', 'class', 'her webinar'] }] }),
    'PATCH /team/members/ada': () => ({}),
  })
  // The last argument is the list that the editor started from. Against it 'class' was removed and
  // 'lobby' added; 'her webinar' is in neither list, so it stays.
  await teamOperations({ client }).updateMember('ada', { roomIds: ['board', 'lobby'] }, ['board', 'class'])
  expect(sent.find(({ method }) => method === 'PATCH')?.body).toEqual({
    roomIds: ['board', 'lobby', 'her webinar'],
  })
})

test('nothing is written with the token of somebody else', async () => {
  const sent = fakeApi({})
  setAuthToken(tokenOf('other'))
  await expect(rooms.deleteRoom('1')).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
  await expect(rooms.updateRoom('1', { settings: {} })).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
  // The list must be empty of reads too: `updateRoom` normally fetches the stored room first, so
  // the session has to be checked before that.
  expect(sent).toEqual([])
})

test.each([
  ['me', tokenOf('me')],
  ['other', ''],
])('a restored token whose profile is "%s" leaves the session at "%s"', async (id, kept) => {
  // Starts without a token, so that one has to be restored. It is kept only if the profile that it
  // opens is the expected user's.
  clearAuthStore()
  const restore = () => ({ success: true, token: tokenOf('me') })
  const sent = fakeApi({
    'GET /auth/restore-token': restore,
    'POST /auth/restore-token': restore,
    'GET /auth/profile': () => ({ success: true, user: { id } }),
  })
  // The second case may reject; what counts here is the token that is left afterwards.
  await ensureConsoleSessionToken('me').catch(() => {})
  expect([sent.at(-1)?.path, getAuthToken()]).toEqual(['/auth/profile', kept])
})

test('a changed preset keeps what a colleague has saved since its editor was opened', async () => {
  const opened = normalizeRoomPreset({ id: 'p', name: 'Class', description: 'Old' })
  const sent = fakeApi({
    'GET /room-presets': () => ({ data: [{ ...opened, description: 'New', is_default: true }] }),
    '*': () => ({ success: true }),
  })
  const { changePreset } = presetOperations({ client } as Workspace)
  // Only the name differs from the opened preset, so only the name is laid over the stored one.
  // The colleague's description and default mark remain.
  await changePreset({ ...opened, name: 'Big class' }, opened)
  const saved = sent.find(({ method }) => method === 'POST')
  expect(saved?.body).toMatchObject({ id: 'p', name: 'Big class', description: 'New', is_default: true })
})

test('an update with some settings keeps the others', async () => {
  // The stored room has flat fields, while the change names its settings in snake case; the update
  // has to bring both into one body.
  const stored = {
    id: '1',
    privacyMode: true,
    allowChat: false,
    waitingRoomTitle: 'Soon',
    customButtonText: 'Buy',
  }
  const sent = fakeApi({ 'GET /rooms/1': () => ({ data: stored }), 'POST /rooms/1': () => ({}) })
  await rooms.updateRoom('1', { roomName: 'New', settings: { allow_recording: false, password: '' } })
  const body = sent.at(-1)?.body
  expect(body).toMatchObject({
    roomName: 'New',
    privacyMode: true,
    allowChat: false,
    waitingRoomTitle: 'Soon',
    autoRecordWebinar: false,
  })
  // An empty password is left out rather than sent, and the stored button text is not sent back
  // either.
  expect(body).not.toHaveProperty('password')
  expect(body).not.toHaveProperty('customButtonText')
})

test('a plain update sends what it names, a creation every setting', () => {
  // In an update the empty permalink is dropped, but an empty template id is sent as null.
  expect(
    buildRoomSavePayload({ roomName: 'A', roomPermalink: '', default_template_id: '' }, { isUpdate: true }),
  ).toEqual({ roomName: 'A', default_template_id: null })
  expect(
    buildRoomSavePayload({ settings: { mute_participants_on_entry: true } }, { isUpdate: false }),
  ).toMatchObject({
    yourName: 'Host',
    muteParticipants: true,
    emails: '[]',
    backgroundType: 'solid',
    customButtonText: '',
  })
})

test('rooms are read once each, their settings before their flat fields', () => {
  const room = {
    _id: '1',
    roomName: 'A',
    allowChat: true,
    exitUrl: 'NULL',
    settings: { allow_chat: false, password: 'x' },
  }
  // '_id' and 'id' name the same room, so the second record is a duplicate, and the one without an
  // id is dropped. `allow_chat` false wins over the flat true, the text 'NULL' becomes empty, and
  // the password is not handed on.
  expect(toConsoleRooms([room, { id: '1' }, { name: 'no id' }])).toMatchObject([
    {
      id: '1',
      name: 'A',
      settings: { allow_chat: false, allow_reactions: true, exit_url: '', password: '' },
    },
  ])
})

test('a change that fails has its list read again', async () => {
  const id = 'a'.repeat(24)
  fakeApi({ [`PUT /entities/brand-kit/${id}`]: () => refusal(400) })
  // The list has to be in the cache beforehand, or there would be no query state to mark. Nothing
  // observes it, so the mark is still there after the failure.
  cache.setQueryData(['brandKits'], [])
  await expect(brandKitOperations({ client }).update(id, { name: 'A' })).rejects.toMatchObject({
    status: 400,
  })
  expect(cache.getQueryState(['brandKits'])?.isInvalidated).toBe(true)
})
