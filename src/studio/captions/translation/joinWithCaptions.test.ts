/*
 * Checks that `joinWithCaptions` sends a caption reader's choice once translation is on and no
 * other change is under way, and that a refusal isn't followed by a second try.
 */
import { expect, it, vi } from 'vitest'
import { NO_TRANSLATION_POLICY, NO_TRANSLATION_SETTINGS } from '@protocol/room/translation'
import { createLiveRecord } from '@/lib/live/Live'
import { createTestStudio } from '../../testing/createTestStudio'
import { captionsOf } from '../captionsOf'
import { joinWithCaptions } from './joinWithCaptions'
import type { SpeechTranslationState } from './SpeechTranslationState'

const ON = { enabled: true, allowAudio: true, allowCaptions: true }
/**
 * A timer runs after all queued microtasks, so the delayed sending has happened by then if it is
 * going to.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

it('has who reads captions take part once translation is switched on, and asks once where that is refused', async () => {
  const { studio } = createTestStudio()
  // Going busy and idle again wakes the watcher while the choice is still missing, which would
  // repeat the request without end if nothing remembered the first one.
  const setMyChoice = vi.fn(() => {
    client.patch({ busy: true })
    client.patch({ busy: false })
    return Promise.resolve({ ok: false })
  })
  const client = createLiveRecord({
    availability: { available: true, languages: [{ code: 'en-US', label: 'English' }] },
    policy: NO_TRANSLATION_POLICY,
    settings: NO_TRANSLATION_SETTINGS,
    busy: false,
    setMyChoice,
  } as unknown as SpeechTranslationState)
  captionsOf(studio).patch({ isOn: true })
  joinWithCaptions(studio, client, new AbortController().signal)
  await settled()
  expect(setMyChoice).not.toHaveBeenCalled()

  // The host's own request is under way while it is switched on.
  client.patch({ policy: ON, busy: true })
  await settled()
  expect(setMyChoice).not.toHaveBeenCalled()
  client.patch({ busy: false })
  await settled()
  expect(setMyChoice.mock.calls).toEqual([
    [{ language: 'en-US', captions: true, audio: false, voice: 'female' }],
  ])
})
