import { afterEach, expect, it } from 'vitest'
import { LOUD, TestLine } from '../media/TestLine'
import { startLiveTest } from '../startLiveTest'

const test = startLiveTest()
const room = 'riverside'
const lines: TestLine[] = []
afterEach(() => lines.splice(0).forEach(({ socket }) => socket.disconnect()))

async function openConsultingHours() {
  const token = await test.platform.signIn('dorian@example.com')
  const doctor = await test.page('Dorian', { room, token }).enter()
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  const asked = { token, body: { sessionId } }
  const { invite } = (await test.platform.call('POST', `/api/telehealth/visits/${room}/invite`, asked)).body
  const lobby = await test.page('Lobby', { room }).connect()
  lobby.tell('host-join', { hostId: doctor.participantId, authToken: token })
  await lobby.next('waiting-room-update')

  /** A patient whom the doctor lets in from the waiting room. */
  async function seePatient(name: string) {
    const own = { registrationDevice: `browser of ${name}` }
    const patient = test.page(name, { room, door: own, doorHeaders: { 'X-Halvo-Visit-Invite': invite } })
    await patient.connect()
    const { participantId: odId } = patient
    patient.tell('join-waiting-room', { odId, odName: name, visitInvite: invite, ...own })
    await patient.next('waiting-room-join-complete')
    await lobby.ask('admit-participant', { odId })
    return patient.enter()
  }
  return { doctor, seePatient }
}

it('shuts the door behind a patient who has left, once the doctor sees the next one', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  // A page that was closed by mistake is back at once.
  await pia.enter()
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')

  const watching = await test.page('Pia watching', { room }).connect()
  const seat = { viewerSessionId: pia.participantId, admissionGrant: pia.grant }
  expect(await watching.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: false })
  const { body: key } = await pia.askDoor()
  const peter = await seePatient('Peter')
  const [speaker, ear] = [new TestLine(test.platform.origin), new TestLine(test.platform.origin)]
  lines.push(speaker, ear)
  await speaker.join((await peter.askDoor()).body, LOUD)
  expect((await ear.join(key, { mode: 'rtc' })) && (await ear.overhears(speaker))).toBe(false)
  expect(await pia.join()).toBe('door_changed')
  expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
})
