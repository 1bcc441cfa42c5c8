import { createLive, type Live } from '@/lib/live/Live'
import { repeat, type TranslationInputs } from './TranslationClient'

const LOOK_EVERY_MS = 1_000

/** The sound of the own microphone. Another device or an effect makes it another track, and nobody says so. */
export function watchMicrophone(
  inputs: Live<TranslationInputs>,
  signal: AbortSignal,
): Live<MediaStreamTrack | null> {
  const read = () => inputs.get().getLocalAudioState().localAudioTrack?.getMediaStreamTrack() ?? null
  const microphone = createLive(read())
  repeat(LOOK_EVERY_MS, () => microphone.set(read()), signal)
  return microphone
}
