import { beforeEach, expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'

const test = startLiveTest()
const room = 'show'
const SAM = { name: ' Sam  Ito ', email: 'Sam@Example.com' }

/** A webinar that is for registered guests only. */
let webinarId: string
let hostToken: string

beforeEach(async () => {
  hostToken = await test.platform.signIn()
  const { data } = (await test.platform.call('GET', '/api/rooms/webinars', { token: hostToken })).body
  webinarId = data.find(({ title }: { title: string }) => title === 'Product tour').id
})

const call = (method: string, path = '', body?: object, token = hostToken) =>
  test.platform.call(method, `/api/webinar-speakers/${webinarId}${path}`, { body, token })

const onLink = (link: string, name = 'Sam') =>
  test.page(name, {
    room,
    door: { registrationDevice: `device of ${name}`, registrationToken: new URL(link).searchParams.get('r') },
  })

it('keeps one speaker for each address, for the host only', async () => {
  const { speaker, existed } = (await call('POST', '', SAM)).body
  expect([speaker.name, speaker.email, existed]).toEqual(['Sam Ito', 'sam@example.com', false])
  const again = await call('POST', '', { name: 'S.', email: 'sam@example.com' })
  expect(again.body).toMatchObject({ speaker: { id: speaker.id }, existed: true })
  expect((await call('POST', '', { name: 'Kim', email: 'kim' })).status).toBe(400)
  expect((await call('GET')).body.speakers).toHaveLength(1)

  const stranger = await test.platform.signIn('nora@example.com')
  expect((await call('GET', '', undefined, stranger)).status).toBe(403)
  expect((await call('DELETE', `/${speaker.id}`, undefined, stranger)).status).toBe(403)
})

it('brings one person on stage before the start, until the host removes them', async () => {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  const { id, link } = (await call('POST', '', SAM)).body.speaker
  const sam = await onLink(link).enter()
  const assigned = await hana.ask('meeting-state:role-assign', {
    participantId: sam.participantId,
    role: 'presenter',
  })
  expect(assigned, 'Sam is a presenter already').toMatchObject({ unchanged: true })
  expect((await onLink(link, 'Friend').askDoor()).body.code).toBe('REGISTRATION_SEAT_IN_USE')

  await call('DELETE', `/${id}`)
  expect((await onLink(link).askDoor()).body.code).toBe('WEBINAR_REGISTRATION_NOT_APPROVED')
})

it('makes a guest like any other of somebody who spoke in the room before', async () => {
  const { link } = (await call('POST', '', SAM)).body.speaker
  const first = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  await first.ask('meeting-state:session-update', { webinarStarted: true })
  await onLink(link).enter()
  await first.ask('meeting-state:end')
  await test.host({ room }).enter()
  expect((await onLink(link).askDoor()).body.code).toBe('WEBINAR_BROADCAST_NOT_LIVE')
})
