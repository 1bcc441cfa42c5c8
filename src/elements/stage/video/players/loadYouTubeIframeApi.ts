/*
 * Fetches YouTube's player script and types the part of its interface in use. Calls made while the
 * script loads share one promise, which settles through YouTube's global ready callback or the
 * script's error event.
 */
import { text } from '@/lib/language/translate'

export const YOUTUBE_LOAD_FAILED = text('YouTube player could not load.')
const SCRIPT_URL = 'https://www.youtube.com/iframe_api'

/** As much of YouTube's player as the stage uses. Its methods exist once it is ready. */
export interface YouTubePlayer {
  playVideo: () => void
  pauseVideo: () => void
  seekTo: (seconds: number, allowSeekAhead: boolean) => void
  mute: () => void
  unMute: () => void
  setVolume: (volume: number) => void
  getCurrentTime: () => number
  getDuration: () => number
  getPlayerState: () => number
  destroy: () => void
}

export interface YouTubePlayerOptions {
  host: string
  width: string
  height: string
  videoId: string
  playerVars: Record<string, string>
  events: {
    onReady: () => void
    onStateChange: (event: { data: number }) => void
    onAutoplayBlocked: () => void
    onError: (event: { data: number }) => void
  }
}

export interface YouTubeApi {
  Player: new (container: HTMLElement, options: YouTubePlayerOptions) => YouTubePlayer
  PlayerState: Record<'ENDED' | 'PLAYING' | 'PAUSED' | 'BUFFERING', number>
}

const page = globalThis as { YT?: Partial<YouTubeApi>; onYouTubeIframeAPIReady?: () => void }
let pendingYouTubeApiLoad: Promise<YouTubeApi> | null = null

/** Loads YouTube's player interface once for the page. After a failure the next call tries again. */
export function loadYouTubeIframeApi(): Promise<YouTubeApi> {
  // Player is checked as well as YT, because the global can exist before its classes do.
  if (page.YT?.Player) return Promise.resolve(page.YT as YouTubeApi)
  pendingYouTubeApiLoad ??= new Promise((resolve, reject) => {
    // The page has just one such callback, so an earlier one is kept and called first instead of
    // being lost.
    const earlier = page.onYouTubeIframeAPIReady
    page.onYouTubeIframeAPIReady = () => {
      earlier?.()
      resolve(page.YT as YouTubeApi)
    }
    const script = document.createElement('script')
    script.src = SCRIPT_URL
    script.addEventListener('error', () => {
      // Clearing the stored promise lets the next call add a new script. Callers already waiting
      // get the rejection.
      pendingYouTubeApiLoad = null
      script.remove()
      reject(new Error(YOUTUBE_LOAD_FAILED))
    })
    document.head.append(script)
  })
  return pendingYouTubeApiLoad
}
