/*
 * Checks which event the Studio works with when the room's answer and the page's address differ.
 * The first test mounts the engagement service against a fake API and a bare event emitter as
 * socket, then switches the room's event and reads the reports that were sent. The second asks
 * directly and expects the address to count when the room gives no event.
 */
import { EventEmitter } from 'node:events'
import { render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import EngagementService from '../engagement/EngagementService'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { heldEventOf } from './heldEvent'

const [FIRST, NEXT] = ['a'.repeat(24), 'b'.repeat(24)]

it.each([
  ['has only opened the room', ''],
  ['came for the first', FIRST],
  ['came for one before them', 'c'.repeat(24)],
])('reports taking part in each event that the room holds, for somebody who %s', async (_, webinarId) => {
  setAuthToken(tokenOf('hana'))
  // The fake API reads this at each request, so a new value below changes what the room answers
  // next.
  let held = FIRST
  const sent = fakeApi({
    'GET /webinar-viewer/demo/status': () => ({ webinarId: held }),
    'POST /functions/trackEngagement': () => ({}),
  })
  const socket = new EventEmitter()
  const { studio } = createTestStudio({
    as: 'host',
    entry: { webinarId },
    room: { socket: socket as never as RoomSocket },
  })
  // Final reports are left out, so the list holds one entry for each ordinary report, in the order
  // sent.
  const reported = () =>
    sent.flatMap(({ body }) => {
      const { event_id, is_final } = { ...(body as { event_id?: string; is_final?: boolean }) }
      return event_id && !is_final ? event_id : []
    })
  const page = render(
    <StudioContext value={studio}>
      <EngagementService />
    </StudioContext>,
  )
  // The first report must be seen before the switch, or the service might never learn of the first
  // event.
  await vi.waitFor(() => expect(reported()).toEqual([FIRST]))
  held = NEXT
  socket.emit('meeting-state:session-changed', {})
  await vi.waitFor(() => expect(reported()).toEqual([FIRST, NEXT]))
  page.unmount()
})

it.each([
  ['the room holds none', () => ({ webinarId: null })],
  ['there is no answer', () => refusal(503)],
])('takes the event in the address if %s', async (_, status) => {
  // Keeps the warning about the refused request out of the test's output.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  fakeApi({ 'GET /webinar-viewer/demo/status': status })
  const { studio } = createTestStudio({ as: 'host', entry: { webinarId: FIRST } })
  expect(await heldEventOf(studio).ask()).toBe(FIRST)
})
