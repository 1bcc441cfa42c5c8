import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import PhoneAppStatus from './PhoneAppStatus'

it.each<[Partial<RealtimeSession>, string]>([
  [{ nativeVoiceState: 'permissions' }, 'Check your phone for audio access'],
  [{ nativeVoiceState: 'connecting' }, 'Connecting native audio'],
  [{ nativeVoiceState: 'live' }, 'Native audio'],
  [{ nativeVoiceState: 'live', nativeVoiceSystemMuted: true }, 'Unmute in your phone’s call controls'],
  [{ nativeVoiceState: 'failed' }, 'Meeting audio disconnected'],
])('says of the phone %j: %s', (media, words) => {
  const { studio } = createTestStudio({ media: { nativeVoiceMode: true, ...media } })
  const { container } = render(
    <StudioContext value={studio}>
      <PhoneAppStatus />
    </StudioContext>,
  )
  expect(container.querySelector('[role=status]')?.textContent).toBe(words)
})
