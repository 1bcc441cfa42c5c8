/*
 * Runs the same livestream once as planned and once as unplanned, takes it off air and checks
 * whether the audience is told of a pause.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { heldEventOf } from '../session/heldEvent'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import PausedStreamNotice from './PausedStreamNotice'

afterEach(cleanup)

it.each([
  ['says that a planned live stream is paused', 'e'.repeat(24), true],
  ['says nothing in an unplanned one, whose viewers still see the host', '', false],
])('%s', async (_, webinarId, isTold) => {
  fakeApi({ 'GET /webinar-viewer/demo/status': () => ({ webinarId }) })
  const { studio, room } = createTestStudio({ room: { sessionType: 'livestream', isLiveStreaming: true } })
  // The answer about the planned event is awaited before rendering, so the checks below do not
  // race with the request.
  await heldEventOf(studio).ask()
  render(
    <StudioContext value={studio}>
      <PausedStreamNotice />
    </StudioContext>,
  )
  const words = () => screen.queryByText('The host has paused this live stream')
  // While the stream is on air neither case shows the notice, so what appears later comes from the
  // patch alone.
  expect(words()).toBeNull()
  act(() => room.patch({ isLiveStreaming: false }))
  expect(words() !== null).toBe(isTold)
})
