import type { LocalTrack } from '../tracks'

const LOOK_EVERY_MS = 50

/** Whether the track gives pictures within the time, also in a hidden page: there, elements play but never paint. */
export async function waitForPicture(track: LocalTrack, timeoutMs = 5_000): Promise<boolean> {
  const video = document.createElement('video')
  Object.assign(video, { muted: true, playsInline: true })
  video.srcObject = new MediaStream([track.getMediaStreamTrack()])
  void video.play().catch(() => undefined)
  const endsAt = performance.now() + timeoutMs
  try {
    while (performance.now() < endsAt) {
      if (video.getVideoPlaybackQuality().totalVideoFrames > 0) return true
      await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS))
    }
    return false
  } finally {
    video.srcObject = null
  }
}
