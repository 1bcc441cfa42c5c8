const STREAM_MANIFEST_GONE_LIMIT = 2
const STREAM_ERROR_WINDOW_MS = 15_000

/** Why a stream counts as over; "unsupported" if this browser cannot play it at all. */
export type StreamEnd = 'media-ended' | 'manifest-removed' | 'extended-error-window' | 'unsupported'

/** An error as the player library reports it. */
export interface StreamError {
  details: string
  response?: { code?: number }
}

/** A missing playlist is reported for the stream or for a rendition, as it was requested. */
const isPlaylistGone = ({ details, response }: StreamError) =>
  ['manifestLoadError', 'levelLoadError'].includes(details) && [404, 410].includes(response?.code ?? 0)

/** Tells a stream that is over from one that only fails for a while. */
export function watchStreamErrors(now = Date.now) {
  let goneCount = 0
  let since: number | null = null
  return {
    /** Something has loaded: the run of errors is over. */
    recovered() {
      goneCount = 0
      since = null
    },
    /** Returns the stream's end when this error means that. */
    failed(error: StreamError): StreamEnd | null {
      if (error.details === 'manifestIncompatibleCodecsError') return 'unsupported'
      since ??= now()
      goneCount += Number(isPlaylistGone(error))
      if (goneCount >= STREAM_MANIFEST_GONE_LIMIT) return 'manifest-removed'
      return now() - since > STREAM_ERROR_WINDOW_MS ? 'extended-error-window' : null
    },
  }
}
