const LOOK_EVERY_MS = 30

/** Calls back once a picture has been decoded, also in a hidden page, where no video element shows anything. */
export function watchFirstFrame(receiver: RTCRtpReceiver, isWanted: () => boolean, onFrame: () => void) {
  const startedAt = performance.timeOrigin + performance.now()
  const look = () => {
    if (!isWanted()) return
    const hasFrame = receiver.getSynchronizationSources().some(({ timestamp }) => timestamp > startedAt)
    if (hasFrame) onFrame()
    else setTimeout(look, LOOK_EVERY_MS)
  }
  look()
}
