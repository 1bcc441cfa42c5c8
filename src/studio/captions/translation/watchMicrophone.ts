import { createLive, type Live } from '@/lib/live/Live'
import { repeat, type TranslationInputs } from './TranslationClient'

const LOOK_EVERY_MS = 1_000

/**
 * The microphone's present track. Another device or effect replaces the track without an event, so
 * this checks again and again.
 */
export function watchMicrophone(
  inputs: Live<TranslationInputs>,
  signal: AbortSignal,
): Live<MediaStreamTrack | null> {
  const read = () => inputs.get().getLocalAudioState().localAudioTrack?.getMediaStreamTrack() ?? null
  const microphone = createLive(read())
  repeat(LOOK_EVERY_MS, () => microphone.set(read()), signal)
  return microphone
}
