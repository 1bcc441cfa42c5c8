/*
 * Runs a chat message, a press and a plain request together over one real connection, to show that
 * the first two survive lost answers by being sent again. The server stays silent to the first two
 * events that are not the plain request, then answers everything. Real time passes here, so the
 * test polls with `until` instead of moving a clock.
 */
import { expect, it, vi } from 'vitest'
import { createHandoffSocket } from '../socket/createHandoffSocket'
import { recordServerClockSample } from '../socket/serverClock'
import { startTestRoomServer, until } from '../socket/testing/startTestRoomServer'
import { sendChatWithDelivery } from './chatDelivery'
import type { RoomLinkState } from './DeliverySocket'
import { emitRoomRequest } from './emitRoomRequest'
import { sendPressWithDelivery } from './sendPressWithDelivery'

it('delivers over a real connection, whose first answers are lost', async () => {
  const server = await startTestRoomServer()
  const socket: ReturnType<typeof createHandoffSocket> & RoomLinkState = createHandoffSocket(() =>
    server.open(),
  )
  socket.connect()
  await until(() => expect(server.pages()).toHaveLength(1))
  await until(() => expect(socket.connected).toBe(true))
  // Set by hand, since without it `emitRoomRequest` would hold its request for 15 seconds and then
  // give up.
  socket.roomJoinConfirmed = true
  recordServerClockSample(Date.now())

  let lost = 2
  server.pages()[0]?.onAny((event: string, _payload: unknown, answer?: (reply: object) => void) => {
    // The plain request is exempt and uses up no loss, because it is sent only once and a lost
    // answer would end it as timed out.
    if (event !== 'meeting-state:chat-clear' && (lost -= 1) >= 0) return
    answer?.({ ok: true, serverTs: 5 })
  })
  const session = { sessionId: 's1', getSessionId: () => 's1' }
  const payload = { meetingId: 'm1', participantId: 'ann', locked: true }
  const event = 'meeting-state:participant-lock'
  const onUpdate = vi.fn()
  const message = { id: 'c1', userId: 'ann', channel: 'Everyone', message: 'Hello' }
  sendChatWithDelivery({ socket, meetingId: 'm1', message, isReady: () => true, onUpdate, ...session })
  const press = sendPressWithDelivery({ socket, key: 'lock:ann', event, payload, ...session })

  expect(await emitRoomRequest(socket, 'meeting-state:chat-clear', { meetingId: 'm1' })).toMatchObject({
    ok: true,
  })
  expect(await press).toMatchObject({ ok: true })
  await until(() => expect(onUpdate).toHaveBeenLastCalledWith('c1', expect.objectContaining({ serverTs: 5 })))
  const stamps = server.received.filter(([name]) => name === event).map(([, sent]) => JSON.stringify(sent))
  // Two sendings but one distinct text: the repeated press carries exactly the payload of the
  // first.
  expect([stamps.length, new Set(stamps).size]).toEqual([2, 1])
})
