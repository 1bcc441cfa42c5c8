import { text, translate } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import {
  CHOPPY_AUDIO_FIX,
  hasAudioProcessingChanged,
  type StudioSettings,
} from '@/realtime/settings/studioSettings'
import { studioSettings, updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'

/** How the session's error reads when a microphone did not open with new settings. */
export const REFRESH_FAILURE = /refresh microphone/i

/** Whether the fix for choppy audio is being applied. */
export const choppyAudioFixOf = studioPart(() => createLive(false))

/** Waits until the microphone runs with the present settings. "later": no microphone is open. */
async function refreshMicrophone(
  { media }: Studio,
  label: string,
  options?: { anew: boolean },
): Promise<'done' | 'later' | 'failed'> {
  try {
    if (await media.get().refreshAudioProcessing(options)) return 'done'
    return REFRESH_FAILURE.test(media.get().error ?? '') ? 'failed' : 'later'
  } catch (error) {
    logger.warn(label, error)
    return 'failed'
  }
}

const tell = (title: string, description: string, variant?: 'destructive') =>
  void toast(translate(title), { description: translate(description), variant })

async function tellOfChange(studio: Studio, before: StudioSettings, after: StudioSettings): Promise<void> {
  const isEcho = before.echoCancellation !== after.echoCancellation
  const outcome = await refreshMicrophone(studio, '[Studio] Audio processing refresh failed:')
  if (outcome === 'failed')
    return tell(
      isEcho ? text('Echo cancellation setting saved') : text('Audio processing setting saved'),
      text('Switch microphones or rejoin to apply it to your live microphone.'),
      'destructive',
    )
  const title = isEcho ? text('Echo cancellation updated') : text('Audio processing updated')
  if (outcome === 'later')
    return tell(
      title,
      text('The setting was saved and will apply on your next unmute, microphone switch, or rejoin.'),
    )
  if (!isEcho) return tell(title, text('Your microphone was refreshed with the new audio processing.'))
  return tell(
    title,
    after.echoCancellation
      ? text('Your microphone was refreshed with echo cancellation on.')
      : text('Your microphone was refreshed with echo cancellation off.'),
  )
}

/** Says what became of a change in the settings dialog. The session applies it by itself. */
export function followAudioProcessing(studio: Studio, signal: AbortSignal): void {
  let settings = studioSettings.get()
  const unsubscribe = studioSettings.subscribe(() => {
    const before = settings
    settings = studioSettings.get()
    const isByHand = studio.panels.isDialogOpen('settings') && !choppyAudioFixOf(studio).get()
    if (isByHand && studio.media.get().joined && hasAudioProcessingChanged(before, settings))
      void tellOfChange(studio, before, settings)
  })
  signal.addEventListener('abort', unsubscribe)
}

/**
 * Switches off the audio processing that most often makes a voice choppy, and tells how that went.
 */
export async function fixChoppyAudio(studio: Studio): Promise<void> {
  const isFixing = choppyAudioFixOf(studio)
  if (isFixing.get()) return
  isFixing.set(true)
  updateStudioSettings(CHOPPY_AUDIO_FIX)
  // Captures the microphone anew, even if these settings were on already: that often helps, too.
  const outcome = await refreshMicrophone(studio, '[Studio] Choppy-audio fix failed:', { anew: true })
  isFixing.set(false)
  if (outcome === 'failed')
    return tell(
      text('Could not refresh microphone'),
      text('We saved the safer audio settings. Try switching microphones or rejoining.'),
      'destructive',
    )
  return tell(
    text('Choppy-audio fix applied'),
    outcome === 'done'
      ? text('We reduced processing and refreshed your microphone.')
      : text('We reduced processing. Your next unmute, mic switch, or rejoin will use it.'),
  )
}
