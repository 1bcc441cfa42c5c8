/*
 * Plays a live webinar through connected host and guest pages, to check who gets past the waiting
 * room and whether recording switches itself on. The waiting room tests share one setup that
 * leaves two guests queued; each then changes a single thing and compares the answer a guest
 * receives with the queue a host sees. The last test builds its own webinar and reads the room's
 * snapshot instead.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../live/startLiveTest'

const test = startLiveTest()
const room = 'show'

/**
 * A running webinar. Rita, who has a seat, and Paul, who has asked for one, wait outside with their
 * links.
 */
async function fillWaitingRoom() {
  const messages: { to: string; text: string }[] = (await test.platform.call('GET', '/local/outbox')).body
  const tokenOf = (name: string) => {
    const mail = messages.find(({ to }) => to === `${name.toLowerCase()}@example.com`)
    // Captures everything after `&r=` up to the next whitespace. Without a mail or a match it
    // gives undefined, which `wait` reports before anybody joins.
    return /&r=(\S+)/.exec(mail?.text ?? '')?.[1]
  }
  const token = await test.platform.signIn()
  const sessions = '/api/entities/scheduled-meeting?title=Product tour'
  const [{ id }] = (await test.platform.call('GET', sessions, { token })).body
  const hana = await test.host({ room, join: { scheduledMeetingId: id } }).enter()
  const setControls = (controls: object) => hana.ask('meeting-state:host-controls-update', { controls })
  await setControls({ waitingRoomEnabled: true })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const wait = async (name: string) => {
    const guest = await test.page(name, { room }).connect()
    const registrationToken = tokenOf(name)
    expect(registrationToken).toBeTruthy()
    guest.tell('join-waiting-room', { odId: guest.participantId, odName: name, registrationToken })
    // Waiting for this reply means the guest is in the queue before the setup goes on.
    await guest.next('waiting-room-join-complete')
    return guest
  }
  // The guests join one after the other, which gives the queue the order that the tests expect.
  // Paul's page isn't kept, but he stays in the queue.
  const [rita] = [await wait('Rita'), await wait('Paul')]
  const readQueue = async () => {
    // Joins as a second page with the host's id and token, and takes the list from the first
    // update it receives.
    const lobby = await test.page('Lobby', { room }).connect()
    lobby.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
    return (await lobby.next('waiting-room-update')).waitingList
  }
  return { rita, id, token, setControls, readQueue }
}

it('lets people on the list in from the waiting room, but nobody whose registration still needs approval', async () => {
  const { rita, setControls, readQueue } = await fillWaitingRoom()
  // Switched on after both are already waiting, so it has to work on the existing queue and not
  // just on new arrivals.
  await setControls({ autoAdmitRegistered: true })
  expect(await rita.next('admission-response')).toMatchObject({ admitted: true })
  // Rita remains listed as "joining" after her admission. Paul came with a token too, but counts
  // as unregistered.
  expect(await readQueue()).toEqual([
    expect.objectContaining({ odName: 'Rita', admissionStatus: 'joining' }),
    expect.objectContaining({ odName: 'Paul', isRegistered: false }),
  ])
})

it('tells somebody who waits that their registration was cancelled, and removes them from the queue', async () => {
  const { rita, id, token, readQueue } = await fillWaitingRoom()
  const turnAway = `/api/rooms/webinars/${id}/registrants/rita@example.com/turn-away`
  await test.platform.call('PATCH', turnAway, { token, body: {} })
  expect(await rita.next('admission-response')).toMatchObject({
    admitted: false,
    code: 'registration_cancelled',
  })
  expect(await readQueue()).toEqual([expect.objectContaining({ odName: 'Paul' })])
})

it('records a webinar that asks for it, even if its host has only opened the room, whose preset has no recording', async () => {
  const token = await test.platform.signIn()
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', auto_record: true }
  const body = { ...plan, require_registration: false, scheduled_start: new Date(Date.now() + 60_000) }
  await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })
  // No `scheduledMeetingId` is passed here, unlike in `fillWaitingRoom`, so the webinar has to be
  // found through the room.
  const hana = await test.host().enter()
  // Turned off before the start, so the `false` expected below shows that starting the webinar
  // overrides it.
  await hana.ask('meeting-state:host-controls-update', { controls: { recordingOff: true } })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const { hostControls } = (await hana.snapshot()).body.snapshot
  expect(hostControls).toMatchObject({ recordsByItself: true, recordingOff: false })
})
