import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { BACKGROUND_FAILED_MESSAGE, backgroundKey } from '@/components/backgrounds/backgroundChoice'
import type { RoomBackground } from '@/components/backgrounds/useRoomBackground'
import { loadPageMediaEngine } from '@/realtime/media/loadMediaEngine'
import { applyCameraEffects, restoreCameraVisibility } from './cameraEffects'
import { getCustomCameraTrack, peekCustomCameraTrack } from './customCameraTrack'

export interface BackgroundPreview {
  /** The track to show; null while it would show the room without its background. */
  track: MediaStreamTrack | null
  pending: boolean
  /** A sentence to translate; empty when all went well. */
  warning: string
}

/**
 * A camera's capture as it looks with background and touch-up, for a preview that nobody else sees.
 * The caller keeps the capture, and closes it with `disposeCustomCameraTrack`.
 */
export function useBackgroundPreview(
  capture: MediaStreamTrack | null,
  background: Pick<RoomBackground, 'choice' | 'ready' | 'supported' | 'revision'>,
  { enabled = true, strength = 0 } = {},
): BackgroundPreview {
  const { choice, ready, supported, revision } = background
  const [made, setMade] = useState<(BackgroundPreview & { capture: MediaStreamTrack; wish: string }) | null>(
    null,
  )
  const triedRevision = useRef(revision)
  const wish = `${backgroundKey(choice)}:${strength}:${revision}`
  // A camera that never had an effect is shown without waiting for the media network's code.
  const isProcessed = !!capture && supported && (!!choice || strength > 0 || !!peekCustomCameraTrack(capture))

  const apply = useEffectEvent(async (source: MediaStreamTrack, signal: AbortSignal) => {
    const engine = await loadPageMediaEngine()
    signal.throwIfAborted()
    const camera = getCustomCameraTrack(engine, source)
    const retry = triedRevision.current !== revision
    triedRevision.current = revision
    const result = await applyCameraEffects(camera, choice, { retry, beauty: strength })
    // After an abort the session may have the camera, where a dark one must stay dark.
    signal.throwIfAborted()
    if (result.dark) restoreCameraVisibility(camera)
    return { track: camera.getMediaStreamTrack(), warning: result.reason ?? result.warning }
  })

  useEffect(() => {
    if (!capture || !isProcessed || !ready || !enabled) return
    const run = new AbortController()
    void apply(capture, run.signal)
      .catch(() => ({ track: null, warning: BACKGROUND_FAILED_MESSAGE }))
      .then((outcome) => run.signal.aborted || setMade({ ...outcome, pending: false, capture, wish }))
    return () => run.abort()
  }, [capture, isProcessed, ready, enabled, wish])

  if (capture && !ready) return { track: null, pending: true, warning: '' }
  if (!isProcessed) return { track: capture, pending: false, warning: '' }
  if (made?.capture !== capture) return { track: null, pending: true, warning: '' }
  return made.wish === wish ? made : { track: made.track, pending: true, warning: '' }
}
