import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { MediaEngine } from './MediaEngine'

export interface WebRTCSupport {
  supported: boolean
  /** The page can watch and listen, but the browser gives it no camera and no microphone. */
  captureBlocked?: true
  /** For the person, as a sentence to translate. */
  reason: string | null
}

const refused = (reason: string): WebRTCSupport => ({ supported: false, reason })

/** Whether this page can take part in live video; `requireCapture` is false for those who only watch. */
export function detectWebRTCSupport(
  requireCapture = true,
  engine?: Pick<MediaEngine, 'checkSystemRequirements'> | null,
): WebRTCSupport {
  try {
    if (typeof window === 'undefined') return refused(text('This environment does not support video.'))
    const hasConnections = ['', 'webkit', 'moz'].some((prefix) => `${prefix}RTCPeerConnection` in window)
    if (!hasConnections)
      return refused(
        text(
          'Your browser does not support live video. Please use the latest Chrome, Edge, Firefox, or Safari.',
        ),
      )
    // The types promise `mediaDevices`, yet in-app browsers and insecure pages have none.
    const devices = navigator.mediaDevices as MediaDevices | undefined
    if (requireCapture && typeof devices?.getUserMedia !== 'function')
      return {
        supported: true,
        captureBlocked: true,
        reason:
          window.isSecureContext === false
            ? text(
                'Browsers give camera and microphone to secure (https) pages only, so you joined in view-only mode.',
              )
            : text(
                'This browser blocks camera and microphone access, so you joined in view-only mode. Open the link in Safari or Chrome to speak.',
              ),
      }
    if (requireCapture && window.isSecureContext === false)
      return refused(text('Live video requires a secure (https) connection.'))
    askEngine(engine)
    return { supported: true, reason: null }
  } catch (error) {
    logger.warn('[Agora] WebRTC capability check failed:', error)
    return refused(
      text('Unable to start live video in this browser. Try the latest Chrome, Edge, Firefox, or Safari.'),
    )
  }
}

/** The media network mistrusts browsers that it does not know, so its answer is only logged. */
function askEngine(engine: Pick<MediaEngine, 'checkSystemRequirements'> | null | undefined) {
  let isKnown = true
  try {
    isKnown = engine?.checkSystemRequirements() ?? true
  } catch {
    return
  }
  if (isKnown) return
  logger.warn(
    '[Agora] checkSystemRequirements() reported false (usually an unrecognized in-app-browser user agent). Proceeding: the explicit WebRTC capability probes passed.',
    { userAgent: navigator.userAgent },
  )
}
