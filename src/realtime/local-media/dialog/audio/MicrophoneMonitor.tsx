/*
 * Feeds a level meter from one of three sources, in this order: the native reading, the session's
 * live track, or a capture opened just for the meter. One effect starts the source and its cleanup
 * ends it, so a change of source, device or `run` begins afresh. Readings go into a live value
 * that the meter follows, while messages go into `status` and show as the row's help.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { isDeviceNotFoundError, isPermissionDeniedError } from '@/realtime/media/mediaErrors'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import { forDevice } from '../../devices/cameraConstraints'
import { AudioLevelMeter } from '../../devices/controls/AudioLevelMeter'
import {
  canMeasureSound,
  followCaptureLevel,
  followLevel,
  type OnLevel,
} from '../../devices/controls/audioLevels'
import { getMediaDevices } from '../../devices/enumerateDevices'
import { runPreview } from '../../devices/previews'
import { describeDeviceError } from '../../publishing/deviceErrors'
import { getOriginMediaStreamTrack } from '../../surfaces/trackTools'
import type { MicrophoneFacts } from '../dialogProps'
import { SettingsRow } from '../SettingsRow'
import { useAppReturns } from '../useAppReturns'

const MUTED = text('You are muted.')
const NO_ACCESS = text('Unable to access microphone')

/** Copies the session's muted capture if it is still open; nobody else hears the copy. */
async function openForMeter(muted: LocalAudioTrack | null | undefined, deviceId: string) {
  // A clone has its own `enabled` flag and its own end, so switching it on leaves the session
  // muted and stopping it leaves the session's capture open. The caller must stop whichever track
  // comes back.
  const held = getOriginMediaStreamTrack(muted)
  if (held?.readyState === 'live') return Object.assign(held.clone(), { enabled: true })
  const stream = await getMediaDevices()?.getUserMedia({ audio: forDevice({}, deviceId) })
  return stream?.getAudioTracks()[0]
}

async function followOwnCapture(
  opening: Promise<MediaStreamTrack | undefined>,
  onLevel: OnLevel,
  signal: AbortSignal,
) {
  // Opening can outlast the interest in it. A listener added after the abort would never fire, so
  // a late capture is stopped right here.
  const capture = await opening
  if (!capture || signal.aborted) return capture?.stop()
  signal.addEventListener('abort', () => capture.stop())
  followCaptureLevel(capture, onLevel, signal)
}

/**
 * Refused access and a missing microphone are expected and only logged as warnings; other failures
 * count as errors. A description that isn't plain text can't serve as `status`, so the general
 * message stands in.
 */
function describeFailure(error: unknown): string {
  if (isPermissionDeniedError(error)) {
    logger.warn('Mic monitor unavailable: permission denied')
    return text('Microphone permission denied')
  }
  if (!isDeviceNotFoundError(error)) {
    logger.error('Mic monitor failed:', error)
    return NO_ACCESS
  }
  logger.warn('Mic monitor unavailable: no microphone found')
  const { description } = describeDeviceError(error, { device: 'microphone' })
  return typeof description === 'string' ? description : NO_ACCESS
}

/** Shows how loud the microphone is: the session's when it is live, else a capture that only this meter hears. */
export function MicrophoneMonitor({
  microphone,
  deviceId,
}: {
  microphone: MicrophoneFacts
  deviceId: string
}) {
  const t = useTranslation()
  // Held outside React state, so a new reading doesn't render this component again.
  const [level] = useState(() => createLive(0))
  const [status, setStatus] = useState('')
  /** Counts the starts; null while stopped. */
  const [run, setRun] = useState<number | null>(0)
  const track = microphone.isLive ? microphone.track : null
  const mutedTrack = microphone.isLive ? null : microphone.track
  const isNative = !!microphone.getNativeLevel
  // Starts again only if a message stands: with `run` at 0 and access denied, it becomes 1 and the
  // effect runs anew. A stopped meter has no message, so it stays stopped.
  useAppReturns(() => status && setRun((run ?? 0) + 1))

  // An effect event sees the latest `microphone` without being a dependency, so new props don't
  // restart the meter.
  const readNative = useEffectEvent(() => {
    const reading = microphone.getNativeLevel?.() ?? 'unavailable'
    if (typeof reading === 'number') {
      setStatus('')
      return reading
    }
    setStatus(reading === 'muted' ? MUTED : NO_ACCESS)
    return 0
  })
  useEffect(() => {
    if (run === null) return
    const listening = new AbortController()
    const { signal } = listening
    // `getVolumeLevel` is scaled up for the meter: 0.4 becomes 40.
    if (isNative) followLevel(() => readNative(), level.set, signal)
    else if (track) followLevel(() => track.getVolumeLevel() * 100, level.set, signal)
    else if (canMeasureSound()) {
      // A failure after the preview was ended is dropped, so it can't put an old message on the
      // next run.
      const end = runPreview('microphone', (wanted) =>
        followOwnCapture(openForMeter(mutedTrack, deviceId), level.set, wanted).catch(
          (error: unknown) => wanted.aborted || setStatus(describeFailure(error)),
        ),
      )
      signal.addEventListener('abort', end)
    }
    // Empties the meter and clears the message, so neither outlives its source.
    return () => {
      listening.abort()
      level.set(0)
      setStatus('')
    }
  }, [run, isNative, track, mutedTrack, deviceId, level])

  // Missing browser support matters only when the meter needs a capture of its own.
  const problem =
    isNative || track || canMeasureSound() ? status : text('Audio not supported in this browser')
  const hint = microphone.isLive
    ? text('Speak to see your level.')
    : text('You are muted: only this meter hears you.')
  return (
    <SettingsRow label={t('Input level')} help={run === null ? undefined : t(problem || hint)}>
      <AudioLevelMeter level={level} label={t('Audio level')} bars={20} className="flex-1" />
      <Button variant="outline" size="sm" className="w-20" onClick={() => setRun(run === null ? 0 : null)}>
        {run === null ? t('Start') : t('Stop')}
      </Button>
    </SettingsRow>
  )
}
