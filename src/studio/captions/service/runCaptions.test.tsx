/*
 * Runs the caption service as a component in a test studio and watches the captions state and the
 * requests for an agent. Granting media access with another channel plays the part of entering a
 * room or moving to a breakout room, which makes the service start again.
 */
import { render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import { captionsOf } from '../captionsOf'
import Captions from './runCaptions'
import { startStudioCaptions } from './switchCaptions'

const passTo = (channel: string) => ({ requestedChannel: channel, channel, token: 't', appId: null })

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
  // Without a channel neither case sends a request, so the state settles within a microtask.
  await Promise.resolve()
  expect(captions.get()).toMatchObject(expected)

  studio.mediaAccess.set({ at: 'granted', pass: passTo('demo-b1') })
  await vi.waitFor(() => expect(captions.get()).toMatchObject({ isStarting: false, failure: null }))
  // A single request proves that the start without a channel asked for no agent.
  expect(sent.map(({ body }) => body)).toMatchObject([{ channelName: 'demo-b1' }])
})

it('asks anew for an agent that a host has stopped only when captions are switched on', async () => {
  const sent = fakeApi({ 'POST /agora/stt/ensure-auto': () => ({ agentId: 'a' }) })
  const { studio } = createTestStudio()
  studio.mediaAccess.set({ at: 'granted', pass: passTo('demo') })
  startStudioCaptions(studio)
  render(
    <StudioContext value={studio}>
      <Captions />
    </StudioContext>,
  )
  // `isAskedFor` is cleared together with `isStarting`. Changing the channel earlier would send
  // the second request as newly asked for, too.
  await vi.waitFor(() => expect(captionsOf(studio).get().isStarting).toBe(false))
  studio.mediaAccess.set({ at: 'granted', pass: passTo('demo-b1') })
  await vi.waitFor(() => expect(sent).toHaveLength(2))
  // The first request follows the switching on, so it isn't resumed; the second only follows the
  // change of channel.
  expect(sent.map(({ body }) => (body as { isResumed?: boolean }).isResumed)).toEqual([false, true])
})
