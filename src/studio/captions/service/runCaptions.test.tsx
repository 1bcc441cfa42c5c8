import { render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import { captionsOf } from '../captionsOf'
import Captions from './runCaptions'

it.each([
  [
    'tells somebody who is not in the room yet to join it',
    false,
    { isStarting: false, failure: 'Join the room fully before turning on captions.' },
  ],
  ['waits while somebody changes to a breakout room', true, { isStarting: true, failure: null }],
])('%s', async (_, hasBeenInside, expected) => {
  const sent = fakeApi({ 'POST /agora/stt/ensure-auto': () => ({ agentId: 'a' }) })
  const { studio } = createTestStudio()
  studio.session.patch({ hasBeenInside })
  const captions = captionsOf(studio)
  render(
    <StudioContext value={studio}>
      <Captions />
    </StudioContext>,
  )
  await Promise.resolve()
  expect(captions.get()).toMatchObject(expected)

  const pass = { requestedChannel: 'demo-b1', channel: 'demo-b1', token: 't', appId: null }
  studio.mediaAccess.set({ at: 'granted', pass })
  await vi.waitFor(() => expect(captions.get()).toMatchObject({ isStarting: false, failure: null }))
  expect(sent.map(({ body }) => body)).toMatchObject([{ channelName: 'demo-b1' }])
})
