import { QueryClient } from '@tanstack/react-query'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { normalizeRoomPreset } from '@protocol/presets/roomPreset'
import { logger } from '@/lib/logging/logger'
import { clearAuthStore, getAuthToken, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { ACCOUNT_CHANGED_MESSAGE, ensureConsoleSessionToken } from '../access/sessionGuard'
import type { Workspace } from '../access/WorkspaceProvider'
import { createConsoleClient } from './consoleClient'
import { toConsoleRooms } from './consoleRoom'
import { brandKitOperations } from './library'
import { presetOperations } from './presets'
import { roomOperations } from './roomOperations'
import { buildRoomSavePayload } from './roomSavePayload'

const cache = new QueryClient()
const client = createConsoleClient({ userId: 'me', accountId: 'a', cache })
const rooms = roomOperations({ client, user: { id: 'me' } })

beforeEach(() => {
  setAuthToken(tokenOf('me'))
  vi.spyOn(logger, 'error').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

test('a read that was refused five times pauses for a minute; server faults do not count', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const statuses = [403, 403, 500, 403, 403, 403]
  const sent = fakeApi({
    'GET /x': () => refusal(statuses.shift() ?? 200, { message: 'No', errors: ['', 'No', 'Why'] }),
  })
  while (statuses.length > 0) await expect(client.read('/x')).rejects.toThrow('No: Why')
  await expect(client.read('/x')).rejects.toMatchObject({ circuitOpen: true, status: 403 })
  expect(sent).toHaveLength(6)
  vi.advanceTimersByTime(60_000)
  await expect(client.read('/x')).resolves.toBeDefined()
})

test('a save that a web page answers has failed', async () => {
  fakeApi({ 'POST /rooms': () => refusal(200, {}, { 'Content-Type': 'text/html' }) })
  await expect(rooms.createRoom({ roomName: 'A' })).rejects.toThrow('Request failed')
})

test('a room whose answer was lost is asked for again under the same key, so that there is one', async () => {
  const answers = [refusal(502), { success: true }]
  const sent = fakeApi({ 'POST /rooms': () => answers.shift() ?? { success: true } })
  await expect(rooms.createRoom({ roomName: 'A' })).rejects.toThrow()
  for (const roomName of ['A', 'A']) await rooms.createRoom({ roomName })
  const [lost, again, another] = sent.map(({ body }) => (body as { requestKey: string }).requestKey)
  expect([again === lost, another === lost]).toEqual([true, false])
})

test('nothing is written with the token of somebody else', async () => {
  const sent = fakeApi({})
  setAuthToken(tokenOf('other'))
  await expect(rooms.deleteRoom('1')).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
  await expect(rooms.updateRoom('1', { settings: {} })).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
  expect(sent).toEqual([])
})

test.each([
  ['me', tokenOf('me')],
  ['other', ''],
])('a restored token whose profile is "%s" leaves the session at "%s"', async (id, kept) => {
  clearAuthStore()
  const restore = () => ({ success: true, token: tokenOf('me') })
  const sent = fakeApi({
    'GET /auth/restore-token': restore,
    'POST /auth/restore-token': restore,
    'GET /auth/profile': () => ({ success: true, user: { id } }),
  })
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
  await changePreset({ ...opened, name: 'Big class' }, opened)
  const saved = sent.find(({ method }) => method === 'POST')
  expect(saved?.body).toMatchObject({ id: 'p', name: 'Big class', description: 'New', is_default: true })
})

test('an update with some settings keeps the others', async () => {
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
  expect(body).not.toHaveProperty('password')
  expect(body).not.toHaveProperty('customButtonText')
})

test('a plain update sends what it names, a creation every setting', () => {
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
  cache.setQueryData(['brandKits'], [])
  await expect(brandKitOperations({ client }).update(id, { name: 'A' })).rejects.toMatchObject({
    status: 400,
  })
  expect(cache.getQueryState(['brandKits'])?.isInvalidated).toBe(true)
})
