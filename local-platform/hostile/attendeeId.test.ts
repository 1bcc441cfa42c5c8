import { expect, it } from 'vitest'
import { startLiveTest } from '../live/startLiveTest'
import type { TestPage } from '../live/TestPage'
import { askEveryEvent, askEveryRoute, isWordIn } from './askEverything'

/**
 * An attendee's seat is protected by a secret of their tab. Somebody who knows it could read their
 * messages and sign contracts in their name. So nobody may learn it, above all no host, who could
 * gain from a signature. The same is true for the id of their browser.
 */
const SECRET = '5ec7e70f-quillfeather'
const VICTOR = 'other@example.com'
const test = startLiveTest()

async function post(path: string, body: object, token?: string) {
  return (await test.platform.call('POST', `/api${path}`, { body, token })).body
}

const PLANS = {
  webinar: { session_type: 'webinar', access_type: 'open', require_registration: false, room_id: 'demo' },
  meeting: null,
}

async function startWithWaitingRoom(plan: object | null) {
  const token = await test.platform.signIn()
  const event =
    plan &&
    (await post(
      '/entities/scheduled-meeting',
      { title: 'Show', scheduled_start: new Date().toISOString(), ...plan },
      token,
    ))
  const hana = await test.host({ join: { scheduledMeetingId: event?.id ?? null } }).enter()
  if (event) await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  hana.tell('host-join', { hostId: hana.participantId, authToken: token })
  return { hana, webinarId: event?.id }
}

/** As the Viewer's page does it: it waits, writes to the host, and comes in once they have let it. */
async function watch(hana: TestPage, webinarId?: string) {
  const authToken = await test.platform.signIn(VICTOR)
  const registrationDevice = `${SECRET}-browser`
  const victor = test.page('Victor', {
    token: authToken,
    participantId: SECRET,
    door: { registrationDevice },
  })
  await victor.connect()
  victor.tell('join-waiting-room', { odId: SECRET, odName: 'Victor', authToken, registrationDevice })
  await victor.next('waiting-room-join-complete')
  await victor.ask('waiting-room-chat-to-host', { message: 'Hello' })
  const { waitingList } = await hana.ask('get-waiting-list')
  await hana.ask('admit-participant', { odId: waitingList[0].odId })
  await victor.next('admission-response', ({ admitted }) => admitted)
  const asked = { viewerSessionId: SECRET, name: 'Victor', registrationDevice, webinarId }
  const admission = webinarId && (await post('/webinar-viewer/demo/admit', asked, authToken))
  if (!webinarId) await victor.askDoor()
  const seat = {
    ...asked,
    admissionToken: admission?.admissionToken,
    admissionGrant: victor.grant,
    authToken,
  }
  expect(await victor.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  return waitingList[0].odId as string
}

it.each(Object.entries(PLANS))('tells no host the secret id of an attendee of a %s', async (_, plan) => {
  const { hana, webinarId } = await startWithWaitingRoom(plan)
  const shownId = await watch(hana, webinarId)
  expect(await askEveryEvent(SECRET, hana, shownId)).toEqual([])
  const { sessionId } = (await hana.snapshot()).body.snapshot
  const session = { room: 'demo', sessionId, ids: [shownId] }
  const asker = { token: hana.settings.token, grant: hana.grant }
  expect(await askEveryRoute(test.platform, SECRET, session, asker)).toEqual([])
  expect(hana.everHeard.filter(({ notice }) => isWordIn(SECRET, notice))).toEqual([])
})
