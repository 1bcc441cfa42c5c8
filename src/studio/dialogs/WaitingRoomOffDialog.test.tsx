/*
 * Switches the waiting room off in a locked meeting where one guest may enter and another is held
 * for a decision. It checks both the sentence on screen and the calls that follow the click. The
 * calls that would change the room are fakes, so nothing but their arguments is compared.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { DEFAULT_HOST_CONTROLS } from '@protocol/room/records'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import WaitingRoomOffDialog from './WaitingRoomOffDialog'

it('lets the waiting guests in as it says, also through a locked door', async () => {
  const emitHostControlsUpdate = vi.fn<MeetingStateValue['emitHostControlsUpdate']>(async () => ({
    ok: true,
  }))
  // The lock matters here: with an open door turnOff would not call admitAll.
  const hostControls = { ...DEFAULT_HOST_CONTROLS, waitingRoomEnabled: true, meetingLocked: true }
  const { studio } = createTestStudio({ as: 'host', room: { hostControls, emitHostControlsUpdate } })
  const admitAll = vi.spyOn(studio.waitingRoom, 'admitAll').mockResolvedValue({ ok: true })
  const guest = { odName: 'Gus', odAvatar: null, joinedAt: 1, admissionStatus: 'waiting' } as const
  // 'gus' counts as entering and 'pia', through requiresHostDecision, as staying.
  studio.waitingRoom.store.set({
    waitingParticipants: [
      { ...guest, odId: 'gus', isRegistered: false },
      { ...guest, odId: 'pia', isRegistered: false, requiresHostDecision: true },
    ],
  })
  render(
    <StudioContext value={studio}>
      <WaitingRoomOffDialog isOpen onClose={() => {}} />
    </StudioContext>,
  )
  // getByText throws when nothing matches, so this line is a check by itself.
  screen.getByText(/^1 waiting guest will enter now.*The meeting is locked, so nobody else can join\.$/)
  // The button has this label because 'pia' stays behind; with nobody staying it would read 'Let
  // everyone in'.
  await userEvent.click(screen.getByText('Turn waiting room off'))
  // The dialog does not await turnOff, so the test has to wait. The update is the last step there,
  // which is why admitAll can be checked right afterwards.
  await vi.waitFor(() => expect(emitHostControlsUpdate).toHaveBeenCalledWith({ waitingRoomEnabled: false }))
  expect(admitAll).toHaveBeenCalledWith(['gus'])
})
