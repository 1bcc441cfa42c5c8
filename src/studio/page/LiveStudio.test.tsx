/*
 * Renders the live page, and the screen that chooses it, around a test studio, then changes
 * announcements, media state and unsaved work to see what stays visible.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { WithQueries } from '@/lib/testing/WithQueries'
import { announcementsOf } from '../announcements/Announcements'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { LiveStudio } from './LiveStudio'
import { StudioScreen } from './StudioScreen'

afterEach(cleanup)

it('shows what a host announces in a sales room too', async () => {
  const { studio } = createTestStudio({ entry: { room: readStudioRoom('demo', { kind: 'sales' }) } })
  render(
    <StudioContext value={studio}>
      <LiveStudio />
    </StudioContext>,
  )
  act(() => announcementsOf(studio).receive({ message: 'We start again in five minutes.' }))
  expect(await screen.findByRole('button', { name: 'Dismiss' }, { timeout: 4_000 })).toBeTruthy()
})

it('leaves a host who is writing their editor when the media network ends first', async () => {
  const entry = { room: readStudioRoom('demo', { role: 'owner' }) }
  const { studio, media } = createTestStudio({ as: 'host', entry })
  render(
    <StudioContext value={studio}>
      <StudioScreen />
    </StudioContext>,
    { wrapper: WithQueries },
  )
  // The wording matters: a lost connection ends the screen only if its error is exactly this text.
  // With another error the stage would stay, and the first check would prove nothing.
  const lose = () =>
    act(() => media.patch({ mediaConnectionLost: true, error: 'You were disconnected from the room.' }))
  unsavedWork.set('contract', async () => true)
  lose()
  expect(screen.queryByRole('main', { name: 'Stage' })).not.toBeNull()
  unsavedWork.clear()
  // Unsaved work is read during rendering, and the hold applies only if the last screen was the
  // live one. So the connection comes back first, and the second loss is judged anew without
  // unsaved work.
  act(() => media.patch({ mediaConnectionLost: false }))
  lose()
  expect(screen.queryByRole('main', { name: 'Stage' })).toBeNull()
})
