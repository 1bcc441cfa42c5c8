/*
 * Checks that the notice stays hidden until the mute rule is on, and that its button then asks for
 * the rule to be lifted with the version it was shown.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { createLiveRecord } from '@/lib/live/Live'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { MutedNotice } from './MutedNotice'

it('offers hosts to let muted attendees speak in their breakout rooms', async () => {
  const held = DISCONNECTED.get()
  const emitSetMuteAttendees = vi.fn(async () => ({ ok: true }))
  // Starts from the disconnected state with the snapshot marked as ready, so the mute flag alone
  // decides whether the notice appears.
  const room = createLiveRecord({ ...held, hostControlsSnapshotReady: true, emitSetMuteAttendees })
  render(<MutedNotice room={room as never} />)
  expect(screen.queryByRole('status')).toBeNull()
  act(() =>
    room.patch({ hostControls: { ...held.hostControls, muteAttendees: true, muteAttendeesVersion: 3 } }),
  )
  await act(async () => screen.getByRole('button', { name: 'Let them speak' }).click())
  // False lifts the mute, and 3 is the version patched in above, not the fallback 0.
  expect(emitSetMuteAttendees).toHaveBeenCalledWith(false, 3)
})
