/*
 * Exchanges JSON messages with a Vimeo frame: commands go out as a method and a value, and answers
 * are translated into player reports. It keeps asking for the duration until the frame answers,
 * then subscribes to the events and calls `onReady` once. Until then, messages that carry news are
 * reported as well.
 */
import { numberOf, recordOf, type AnyRecord } from '@protocol/fields'
import { VIMEO_PLAYER_ORIGIN } from '@/lib/links/embeddedVideo'
import type { PlayerReport, StagePlayer } from './StagePlayer'
import type { EmbeddedStart } from './startYouTubePlayer'

const ASK_EVERY_MS = 700
const EVENTS = [
  'play',
  'pause',
  'finish',
  'ended',
  'playProgress',
  'timeupdate',
  'loaded',
  'bufferstart',
  'bufferend',
]

/**
 * Text that isn't JSON becomes an empty record, which matches no event and is dropped.
 */
function readMessage(payload: unknown): AnyRecord {
  try {
    return recordOf(typeof payload === 'string' ? JSON.parse(payload) : payload)
  } catch {
    return {}
  }
}

const knownDuration = (duration: unknown) =>
  numberOf(duration) > 0 ? { duration: numberOf(duration) } : null

function reportOf({ event, method, value, data }: AnyRecord): PlayerReport | null {
  if (method === 'getDuration') return knownDuration(value)
  switch (event) {
    case 'play':
    case 'pause':
      return { isPlaying: event === 'play', isBuffering: false }
    case 'bufferstart':
    case 'bufferend':
      return { isBuffering: event === 'bufferstart' }
    case 'finish':
    case 'ended':
      return { isPlaying: false, ended: true }
    case 'playProgress':
    case 'timeupdate': {
      const { seconds, duration } = recordOf(data)
      // A position of 0 is valid and is passed on, while a duration of 0 counts as unknown and is
      // left out.
      const position = typeof seconds === 'number' && { currentTime: seconds }
      return { sample: true, isPlaying: true, isBuffering: false, ...position, ...knownDuration(duration) }
    }
    default:
      return null
  }
}

/** Drives Vimeo's player in a frame through its messages. */
export function startVimeoPlayer(
  frame: HTMLIFrameElement,
  { report, onReady, signal }: EmbeddedStart,
): StagePlayer {
  let isReady = false
  let hasEnded = false
  const post = (method: string, value?: unknown) =>
    frame.contentWindow?.postMessage(JSON.stringify({ method, value }), VIMEO_PLAYER_ORIGIN)
  // The frame's "ready" may have come before this listener. Any answer also means that it is ready.
  const ask = () => post('getDuration')
  const asking = setInterval(ask, ASK_EVERY_MS)

  const hear = ({ origin, source, data }: MessageEvent) => {
    // Other frames and windows post to this window too, so both the origin and the sending window
    // must match.
    if (origin !== VIMEO_PLAYER_ORIGIN || source !== frame.contentWindow) return
    const message = readMessage(data)
    if (!isReady && (message.event === 'ready' || message.method === 'getDuration')) {
      // Set before anything is posted, so that the answer to the `ask()` below doesn't subscribe a
      // second time.
      isReady = true
      clearInterval(asking)
      for (const event of EVENTS) post('addEventListener', event)
      ask()
      onReady()
    }
    const news = reportOf(message)
    // Both `finish` and `ended` mean the end, so the second is dropped. A pause in between changes
    // nothing; a new `play` or progress message arms the end again.
    if (!news || (news.ended && hasEnded)) return
    if (news.ended || news.isPlaying) hasEnded = !!news.ended
    report(news)
  }
  window.addEventListener('message', hear, { signal })
  frame.addEventListener('load', ask, { signal })
  // The signal removes the listeners but not the interval, which would go on posting if the frame
  // never answered.
  signal.addEventListener('abort', () => clearInterval(asking))
  ask()

  return {
    play: () => post('play'),
    pause: () => post('pause'),
    seekTo: (seconds) => post('setCurrentTime', seconds),
    setMuted: (isMuted) => post('setMuted', isMuted),
    setVolume: (volume) => post('setVolume', volume / 100),
  }
}
