/*
 * Provides a camera picture until the person has been inside the room. A track held from the
 * prejoin step is shown at once, and its release starts the procedure again. Without one, the
 * preview waits 1.5 seconds and then opens the camera itself. Every run belongs to an abort
 * signal, which the hook ends when the wish or the door changes.
 */
import { useEffect, useState } from 'react'
import { wait } from '@/lib/async/wait'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { standardCameraConstraints } from '@/realtime/local-media/devices/cameraConstraints'
import {
  peekPrejoinCameraTrack,
  PREJOIN_RELEASED_EVENT,
  releasePrejoinCamera,
} from '@/realtime/local-media/devices/prejoinHandOff'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { deviceWishesOf } from '../deviceWishes'

/**
 * The door usually opens within this time. A preview that opens the camera sooner would make the
 * session wait for it.
 */
const OWN_CAPTURE_AFTER_MS = 1_500

async function preview(show: (stream: MediaStream | null) => void, signal: AbortSignal): Promise<void> {
  const held = peekPrejoinCameraTrack()
  if (held) {
    held.addEventListener(PREJOIN_RELEASED_EVENT, () => void preview(show, signal), { signal })
    return show(new MediaStream([held]))
  }
  show(null)
  if (!(await wait(OWN_CAPTURE_AFTER_MS, signal))) return
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ video: standardCameraConstraints() })
    const stop = () => stream.getTracks().forEach((track) => track.stop())
    // The abort may have come while the camera was opening. A listener added now would never hear
    // it, so the tracks are stopped directly.
    if (signal.aborted) return stop()
    signal.addEventListener('abort', stop)
    show(stream)
  } catch (error) {
    logger.warn('Camera access error:', error)
  }
}

/** The person's own picture while the page still asks at the room's door; null from then on. */
export function usePrejoinPreview(): MediaStream | null {
  const studio = useStudio()
  const { canPublish } = useStudioRole()
  const wantsCamera = useLive(deviceWishesOf(studio), ({ isCameraOn }) => isCameraOn) && canPublish
  const isBeforeDoor = useLive(studio.session, ({ hasBeenInside }) => !hasBeenInside)
  const [stream, setStream] = useState<MediaStream | null>(null)
  useEffect(() => {
    // Only an unwanted camera is released here. Once the person is inside, the held track is left
    // alone.
    if (!wantsCamera) return releasePrejoinCamera()
    if (!isBeforeDoor) return undefined
    const shown = new AbortController()
    void preview(setStream, shown.signal)
    return () => shown.abort()
  }, [wantsCamera, isBeforeDoor])
  // The state may still hold the last stream after the effect has ended, so the conditions are
  // checked again.
  return wantsCamera && isBeforeDoor ? stream : null
}
