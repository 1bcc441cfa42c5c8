/*
 * Opens a tap for the current microphone track and emits its frames on the room socket. Each track
 * gets its own signal, which closes its tap and ends its watch on `maySend`. That watch mutes the
 * tap, while `onFrame` checks the state again for each frame.
 */
import { recordOf } from '@protocol/fields'
import { createStillWanted } from '@/lib/async/stillWanted'
import type { Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { watch } from '../../../state/watch'
import type { TranslationInputs } from '../TranslationClient'
import type { TranslationLink } from '../translationLink'
import { watchMicrophone } from '../watchMicrophone'
import { startTranslationMicTap } from './startTranslationMicTap'

/** Sends the microphone up the room socket while `maySend` holds, until the link's signal aborts. */
export function sendMicrophone(
  link: TranslationLink,
  inputs: Live<TranslationInputs>,
  maySend: Live<boolean>,
): void {
  const { socket, meetingId } = link
  const taps = createStillWanted(link.signal)

  const tapInto = async (mediaStreamTrack: MediaStreamTrack | null, wanted: AbortSignal) => {
    // Frames recorded before a mute may arrive after it. They are not sent.
    const onFrame = (pcm: ArrayBuffer) => {
      const isOpen = !wanted.aborted && maySend.get() && !inputs.get().getLocalAudioState().localMuted
      if (isOpen && socket.connected) socket.emit('translation:audio', { meetingId, pcm })
    }
    try {
      const tap = await startTranslationMicTap({ mediaStreamTrack, onFrame })
      // The signal may abort while the tap starts. An abort listener added after that would not
      // fire, and the tap would stay open.
      if (wanted.aborted) return await tap?.close()
      wanted.addEventListener('abort', () => void tap?.close())
      watch(maySend, Boolean, (isOpen) => tap?.setMuted(!isOpen), wanted)
    } catch (error) {
      // The caller doesn't await this function, so an error is logged here instead of becoming an
      // unhandled rejection.
      logger.warn('[translation] microphone tap failed', recordOf(error).message)
    }
  }
  const microphone = watchMicrophone(inputs, link.signal)
  watch(
    microphone,
    (track) => track,
    (track) => void tapInto(track, taps.begin()),
    link.signal,
  )
}
