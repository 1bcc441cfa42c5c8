/*
 * Plays a browser sound track through a hidden audio element and sends it to the chosen speaker.
 * Track and speaker have separate effects, so switching the speaker does not restart the sound.
 */
import { useEffect, useRef } from 'react'
import { logger } from '@/lib/logging/logger'
import { canChooseSpeaker } from '@/realtime/local-media/devices/memory/speaker'
import { createOutputDeviceApplier } from './outputDeviceApplier'
import { onOutputsChange } from './speakerOutput'

interface BrowserAudioTrackPlayerProps {
  track: MediaStreamTrack
  muted?: boolean
  speakerId?: string
}

/** Plays a sound track of the browser. */
export function BrowserAudioTrackPlayer({
  track,
  muted = false,
  speakerId = '',
}: BrowserAudioTrackPlayerProps) {
  const audioRef = useRef<HTMLAudioElement>(null)

  useEffect(() => {
    const audio = audioRef.current
    if (!audio) return undefined
    audio.srcObject = new MediaStream([track])
    // play() rejects when autoplay is blocked or a pause comes before it has started; the catch
    // keeps that from becoming an unhandled rejection.
    audio.play().catch(() => undefined)
    return () => {
      audio.pause()
      audio.srcObject = null
    }
  }, [track])

  useEffect(() => {
    const audio = audioRef.current
    // Where the browser offers no choice of speaker, the sound stays on the default output.
    if (!audio || !canChooseSpeaker()) return undefined
    const listening = new AbortController()
    const applier = createOutputDeviceApplier<HTMLAudioElement>({
      getDeviceId: () => speakerId,
      setDeviceId: (target, deviceId) => target.setSinkId(deviceId),
      onError: (error) => logger.warn('[BrowserAudioTrackPlayer] Failed to switch speaker output:', error),
    })
    applier.apply(audio)
    // When the outputs change, the applier is rearmed for this element; the signal ends the
    // listening on cleanup.
    onOutputsChange(() => applier.rearm(audio), listening.signal)
    return () => {
      listening.abort()
      applier.clear()
    }
  }, [speakerId])

  // oxlint-disable-next-line jsx-a11y/media-has-caption -- live sound has no caption file
  return <audio ref={audioRef} hidden autoPlay muted={muted} />
}
