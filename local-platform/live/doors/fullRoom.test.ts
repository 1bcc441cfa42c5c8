/*
 * Checks how a room keeps to its `maxParticipants`, with pages that knock at the door, connect and
 * join. In each test a host enters first and sets the limit from inside, so one of the places is
 * already theirs. Asking the door and joining are separate steps, and a page can be turned away at
 * either.
 */
import { expect, it } from 'vitest'
import { readMessages } from '../../testMailbox'
import { startLiveTest } from '../startLiveTest'

const test = startLiveTest()

it('lets in as many people as its preset allows; hosts and people who were inside always fit', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { maxParticipants: 2 } })
  const gus = await test.page('Gus').enter()
  // Hana and Gus fill both places, so a stranger is refused, while Gus may ask again.
  expect(await test.page('Nia').askDoor()).toMatchObject({ status: 403, body: { code: 'capacity-reached' } })
  expect((await gus.askDoor()).status).toBe(200)
  expect((await test.host().askDoor()).status).toBe(200)
})

it('lets in no more people than it has places, however many knock at once or come late', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { maxParticipants: 3 } })
  const late = test.page('Late')
  // Knocks while only Hana is inside, but doesn't join yet.
  await late.askDoor()
  const pages = Array.from({ length: 6 }, (_, index) => test.page(`N${index}`))
  // Refused pages reject, and `Promise.all` would stop at the first of them.
  const entered = await Promise.allSettled(pages.map((page) => page.enter()))
  // Three places less Hana's leave two for the six.
  expect(entered.filter(({ status }) => status === 'fulfilled')).toHaveLength(2)
  await late.connect()
  expect(await late.join()).toBe('door_changed')
})

it('lets in people who are registered for its class, even if its preset is for fewer people', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Class', room_id: 'demo', session_type: 'meeting', require_registration: true }
  const body = { ...plan, scheduled_start: new Date(Date.now() + 60_000) }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const hana = await host({ join: { scheduledMeetingId: id } }).enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { maxParticipants: 2 } })
  const comeBy = async (name: string) => {
    const email = `${name.toLowerCase()}@example.com`
    await platform.call('POST', '/api/auth/pre-register', { body: { meetingId: id, email, firstName: name } })
    const [mail] = await readMessages(platform, email)
    const [, registrationToken] = /&r=(\S+)/.exec(mail?.text ?? '') ?? []
    return page(name, { door: { registrationToken, webinarId: id } })
  }
  await (await comeBy('Ivy')).enter()
  // Hana and Ivy already make two, so Rita comes in beyond the limit through her registration.
  const rita = await comeBy('Rita')
  expect((await rita.askDoor()).status).toBe(200)
  await rita.enter()
})
