/*
 * Renders the message with a live session that the test can change. The text must be missing
 * before joining and appear afterwards without a second call of render.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { createLive } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { RealtimeSessionContext } from '@/realtime/engine/useRealtimeSession'
import { EmptyStageMessage } from './EmptyStageMessage'

it('says that nobody is on stage only once the page has joined', () => {
  const session = createLive({ ...DEFAULT_SESSION, joined: false })
  render(
    <RealtimeSessionContext value={session}>
      <EmptyStageMessage />
    </RealtimeSessionContext>,
  )
  expect(screen.queryByText('Nobody is on stage yet')).toBeNull()
  // Wrapped in act so that React has rendered the change before the next query.
  act(() => session.set({ ...DEFAULT_SESSION, joined: true }))
  expect(screen.queryByText('Nobody is on stage yet')).not.toBeNull()
})
