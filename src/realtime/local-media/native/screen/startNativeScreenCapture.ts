/*
 * Starts the phone's screen capture and hands the page a drawn stream in its place. Each track of
 * that stream is tied to the capture, so stopping either one stops the other. Picture-in-picture
 * is suppressed from before the request until the capture stops or fails to start.
 */
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { nativeCodeOf, NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { suppressNativePictureInPicture } from '../tiles/nativeTiles'

const PLACEHOLDER = { width: 1280, height: 720 }

function drawPlaceholder(): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), PLACEHOLDER)
  const pen = canvas.getContext('2d')
  // One frame per second at most is enough for a still image.
  const stream = canvas.captureStream(1)
  // Without a drawing context the stream stays blank but still works as the handle for the
  // capture.
  if (!pen) return stream
  pen.fillStyle = '#07162c'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.fillStyle = '#ffffff'
  pen.font = '600 56px system-ui, sans-serif'
  pen.textAlign = 'center'
  pen.textBaseline = 'middle'
  pen.fillText(translate("You're sharing your screen"), canvas.width / 2, canvas.height / 2)
  return stream
}

function stopCapture() {
  suppressNativePictureInPicture(false)
  // A failed stop is only logged, so callers need not wait for it or handle it.
  NativeVoiceClient.stopScreenCapture().catch((error: unknown) =>
    logger.warn('[NativeScreen] stop failed', errorMessageOf(error)),
  )
}

/** The placeholder and the phone's capture end together, whichever is stopped. */
function tieToCapture(placeholder: MediaStreamTrack) {
  const capturing = new AbortController()
  // The original stop is bound before it is replaced; otherwise the new one would call itself.
  const stopPlaceholder = placeholder.stop.bind(placeholder)
  capturing.signal.addEventListener('abort', stopCapture)
  placeholder.stop = () => {
    stopPlaceholder()
    // A signal aborts only once, so repeated stops reach the phone a single time. It also removes
    // the `screenShareEnded` listener.
    capturing.abort()
  }
  const end = () => {
    placeholder.stop()
    // Stopping a track in code fires no 'ended' event, so an end that comes from the phone has to
    // be announced by hand.
    placeholder.dispatchEvent(new Event('ended'))
  }
  NativeVoiceClient.on('screenShareEnded', end, capturing.signal)
}

/** Has the phone capture its screen. The page gets a picture that only stands for that capture. */
export async function startNativeScreenCapture(): Promise<MediaStream> {
  suppressNativePictureInPicture(true)
  try {
    await NativeVoiceClient.startScreenCapture()
    const stream = drawPlaceholder()
    stream.getVideoTracks().forEach(tieToCapture)
    return stream
  } catch (error) {
    // After a refusal by the user there is no capture to stop. Any other error may have come after
    // it started, for instance while drawing, so then it is stopped too.
    if (nativeCodeOf(error) !== 'SCREEN_CAPTURE_DECLINED') {
      stopCapture()
      throw error
    }
    suppressNativePictureInPicture(false)
    // The same error that a browser gives when somebody declines to share, so the page can treat
    // both alike.
    throw new DOMException('Permission denied by user', 'NotAllowedError')
  }
}
