/*
 * Patches the room's list of green-room participants and checks that the notice follows whether
 * the studio's own id is in it.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import BackstageNotice from './BackstageNotice'

test('a speaker learns that the audience does not have them, and only they do', () => {
  const { studio, room } = createTestStudio()
  render(
    <StudioContext value={studio}>
      <BackstageNotice />
    </StudioContext>,
  )
  const setBackstage = (...greenRoomParticipants: string[]) =>
    act(() => room.patch({ greenRoomParticipants }))
  const isTold = () => screen.queryByText("You're backstage") !== null
  setBackstage('somebody else')
  expect(isTold()).toBe(false)
  // A second name beside the own id must not matter, because the component looks for its own id
  // anywhere in the list.
  setBackstage('somebody else', studio.entry.get().participantId)
  expect(isTold()).toBe(true)
  setBackstage()
  expect(isTold()).toBe(false)
})
