/*
 * Attaches presets to the room `demo` by writing `defaultTemplateId` into its record, then checks
 * what pages and doors make of them. Presets are posted through the API as the host, so reading
 * and storing them is covered too. The first two tests follow a preset's waiting room into a
 * running session, and the last looks at the stored values alone.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import { ROOMS } from '../rooms/roomRecord'

const test = startLiveTest()

it('shows the preset of a room to a co-host of another workspace who opens it, but to no stranger', async () => {
  const { platform } = test
  const host = test.host().settings.token
  const body = { name: 'Office hours', category: 'office_hours', core_features: { waiting_room: true } }
  const preset = (await platform.call('POST', '/api/room-presets', { token: host, body })).body.data
  const token = await platform.signIn('other@example.com')
  const list = async (): Promise<string[]> =>
    (await platform.call('GET', '/api/room-presets?roomId=demo', { token })).body.data.map(
      ({ name }: { name: string }) => name,
    )
  const rooms = platform.records.of(ROOMS)
  const { id = '' } = rooms.find({ roomPermalink: 'demo' }) ?? {}
  rooms.update(id, { defaultTemplateId: preset.id })
  // The room has the preset by now, but the caller doesn't stand in for its host yet, so
  // `listOfRoom` gives nothing.
  expect(await list()).toEqual([])

  const userId = platform.records.of(USERS).find({ email: 'other@example.com' })?.id ?? ''
  rooms.update(id, { coHostIds: [userId] })
  const olga = await test.page('Olga', { token }).enter()
  // Olga came first and as a co-host, so she is the session's host, and it began with the preset's
  // waiting room.
  const { hostControls, hostId } = (await olga.snapshot()).body.snapshot
  expect([hostId, hostControls.waitingRoomEnabled]).toEqual([olga.participantId, true])
  const early = await test.page('Gus').askDoor()
  expect(early.body, 'before her page has set up the rest').toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  expect(await list()).toEqual(['Office hours'])
})

it('has people wait for an event that begins by itself, too, if the preset of its room asks for it', async () => {
  const { platform, host, page, moveClock } = test
  const { token } = host().settings
  const preset = { name: 'Class', core_features: { waiting_room: true } }
  const { id: defaultTemplateId } = (
    await platform.call('POST', '/api/room-presets', { token, body: preset })
  ).body.data
  const rooms = platform.records.of(ROOMS)
  rooms.update(rooms.find({ roomPermalink: 'demo' })?.id ?? '', { defaultTemplateId })
  // Books a meeting in `demo` that starts the given minutes from now, and returns what a page
  // needs to join by it.
  const plan = async (title: string, minutes: number) => {
    const scheduled_start = new Date(Date.now() + minutes * MINUTE_MS)
    const body = {
      title,
      room_id: 'demo',
      session_type: 'meeting',
      scheduled_start,
      requireRegistration: true,
    }
    const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return { join: { scheduledMeetingId: id, sessionName: title } }
  }
  const hana = await host(await plan('First class', 0)).enter()
  const ada = await page('Ada', {
    token: await platform.signIn('ada@example.com'),
    ...(await plan('Second class', 30)),
  }).enter()
  // Without a host in the room, the second class has to begin by the clock alone.
  await hana.ask('meeting-state:leave', { leftOnPurpose: true })
  // One second past the planned start, so that it surely lies behind.
  await moveClock(30 * MINUTE_MS + 1_000)
  expect(await ada.next('meeting-state:session-reset')).toMatchObject({
    sessionName: 'Second class',
    hostControls: { waitingRoomEnabled: true },
  })
})

it('keeps a permission limited however the language model spells its level', async () => {
  const body = { name: 'Panel', permissions: { who_can_unmute: 'Host only', who_can_share: 'host_only' } }
  const { token } = test.host().settings
  const saved = await test.platform.call('POST', '/api/room-presets', { token, body })
  // "Host only" becomes "host only" and then "host_only". The value that was already right stays
  // as it is.
  expect(saved.body.data.permissions).toEqual({ who_can_unmute: 'host_only', who_can_share: 'host_only' })
})
