import { getOriginMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { LocalTrack } from '@/realtime/media/tracks'

interface CaptureWatcher {
  /** Unplugged, or taken by the system. Called once. */
  onEnded: () => void
  /** The system holds the device, or gives it back. Also called for a capture that is held from the start. */
  onSystemMute: (isMuted: boolean) => void
}

/** Reports when a device ends or the system mutes it, until the signal aborts. */
export function watchCapture(
  track: LocalTrack,
  signal: AbortSignal,
  { onEnded, onSystemMute }: CaptureWatcher,
): void {
  const capture = getOriginMediaStreamTrack(track)
  let hasEnded = false
  const end = () => {
    if (hasEnded) return
    hasEnded = true
    onEnded()
  }
  track.on('track-ended', end)
  signal.addEventListener('abort', () => track.off('track-ended', end))
  capture?.addEventListener('ended', end, { signal })
  capture?.addEventListener('mute', () => onSystemMute(true), { signal })
  capture?.addEventListener('unmute', () => onSystemMute(false), { signal })
  if (capture?.muted) onSystemMute(true)
}
