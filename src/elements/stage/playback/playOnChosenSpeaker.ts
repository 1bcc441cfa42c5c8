/*
 * Keeps a media element on the speaker that is chosen for the meeting. The choice is applied at
 * once and again when it changes, and a change of outputs rearms the applier. Where no speaker can
 * be chosen, nothing is set up.
 */
import { logger } from '@/lib/logging/logger'
import { canChooseSpeaker, chosenSpeaker, sinkIdOf } from '@/realtime/local-media/devices/memory/speaker'
import { createOutputDeviceApplier } from '@/stage/audio/outputDeviceApplier'
import { onOutputsChange } from '@/stage/audio/speakerOutput'

/** Plays the sound of a file on the speaker of the meeting, until the signal aborts. */
export function playOnChosenSpeaker(media: HTMLMediaElement, signal: AbortSignal): void {
  if (!canChooseSpeaker()) return
  const applier = createOutputDeviceApplier<HTMLMediaElement>({
    getDeviceId: () => sinkIdOf(chosenSpeaker.get()),
    setDeviceId: (target, deviceId) => target.setSinkId(deviceId),
    onError: (error) => logger.warn('Failed to switch the speaker of a file on stage:', error),
  })
  const apply = () => applier.apply(media)
  apply()
  onOutputsChange(() => applier.rearm(media), signal)
  // What subscribe returns is itself the abort listener.
  signal.addEventListener('abort', chosenSpeaker.subscribe(apply))
  signal.addEventListener('abort', applier.clear)
}
