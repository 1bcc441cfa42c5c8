import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import WebinarControl from './WebinarControl'

it('asks nobody to end the webinar who has meant to start it, and pressed just after a colleague', () => {
  vi.useFakeTimers()
  const { studio, room } = createTestStudio({ as: 'host', entry: { sessionType: 'webinar' } })
  const openDialog = vi.spyOn(studio.panels, 'openDialog')
  render(
    <StudioContext value={studio}>
      <WebinarControl />
    </StudioContext>,
  )
  expect(screen.getByRole('button', { name: 'Start webinar' })).not.toBeNull()
  act(() => room.patch({ snapshot: { ...EMPTY_SNAPSHOT, webinarLaunchedAt: 1 } }))
  const press = () => fireEvent.click(screen.getByRole('button', { name: 'Webinar is live' }))
  press()
  expect(openDialog).not.toHaveBeenCalled()
  act(() => void vi.advanceTimersByTime(1_000))
  press()
  expect(openDialog).toHaveBeenCalledWith('endSession', expect.objectContaining({ kind: 'webinar' }))
  vi.useRealTimers()
})
