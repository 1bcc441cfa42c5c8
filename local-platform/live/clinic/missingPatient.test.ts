/*
 * Checks that a patient who was let in but did not come loses that admission once the doctor sees
 * the next one. The lobby page admits Pia and Paul, and then Paul alone goes in. With lateMs at 0
 * the platform restarts before his entry and the clock moves after it; otherwise the clock moves
 * before it. Either way Pia's door must come to answer WAITING_ROOM_REQUIRED.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'

const test = startLiveTest()
const room = 'riverside'

it.each([
  ['comes at once, and the platform restarts', 0],
  // The ids of the test before are two minutes ahead.
  ['takes long to come', 210_000],
])('lets in nobody who did not come in time once the doctor sees the next one, who %s', async (_, lateMs) => {
  const token = await test.platform.signIn('dorian@example.com')
  const doctor = await test.page('Dorian', { room, token }).enter()
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  const asked = { token, body: { sessionId } }
  const { invite } = (await test.platform.call('POST', `/api/telehealth/visits/${room}/invite`, asked)).body
  const lobby = await test.page('Lobby', { room }).connect()
  lobby.tell('host-join', { hostId: doctor.participantId, authToken: token })
  const letIn = async (name: string) => {
    const door = { registrationDevice: `browser of ${name}` }
    const page = test.page(name, { room, door, doorHeaders: { 'X-Halvo-Visit-Invite': invite } })
    await page.connect()
    page.tell('join-waiting-room', { odId: page.participantId, odName: name, visitInvite: invite, ...door })
    await page.next('waiting-room-join-complete')
    await lobby.ask('admit-participant', { odId: page.participantId })
    return page
  }
  const [pia, paul] = [await letIn('Pia'), await letIn('Paul')]
  if (lateMs > 0) await test.moveClock(lateMs)
  else {
    await test.platform.restart({ port: 0 })
    await doctor.connect()
    expect(await doctor.join()).toBe('in')
  }
  await paul.enter()
  if (lateMs === 0) await test.moveClock(120_000)
  // Polled, so that a door which changes its answer a moment after Paul's entry still passes.
  await expect.poll(async () => (await pia.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})
