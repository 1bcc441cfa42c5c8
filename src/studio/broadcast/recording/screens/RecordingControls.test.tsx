/*
 * Checks that a click aimed at "Start recording" does not stop a recording that a colleague
 * started a moment before, when the button has just changed its meaning under the pointer.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { StudioContext } from '../../../state/useStudio'
import { createTestStudio } from '../../../testing/createTestStudio'
import RecordingControls from './RecordingControls'

it('stops no recording for who has meant to start it, and pressed just after a colleague', () => {
  vi.useFakeTimers()
  const sent = fakeApi({ 'POST /recording/stop': () => ({}) })
  const { studio, room } = createTestStudio({ as: 'host' })
  render(
    <StudioContext value={studio}>
      <RecordingControls />
    </StudioContext>,
  )
  expect(screen.getByRole('button', { name: 'Start recording' })).not.toBeNull()
  act(() =>
    room.patch({
      recording: { isRecording: true, recordingMode: 'cloud', sid: 's1', startedAt: Date.now() },
    }),
  )
  const press = () => fireEvent.click(screen.getByRole('button', { name: 'Stop recording' }))
  // This press comes at the very moment of the change, so no request may go out; the same press a
  // second later must send one.
  press()
  expect(sent).toHaveLength(0)
  act(() => void vi.advanceTimersByTime(1_000))
  press()
  expect(sent).toHaveLength(1)
  vi.useRealTimers()
})
