/*
 * Loads YouTube's script, builds a player in a fresh container and reports its state. State
 * changes come as events, but the position has to be asked for, so a sampler reads it every second
 * and after each state change. The controls act on a player reference that is filled when the
 * player is ready and emptied on abort.
 */
import { text } from '@/lib/language/translate'
import {
  loadYouTubeIframeApi,
  YOUTUBE_LOAD_FAILED,
  type YouTubeApi,
  type YouTubePlayer,
} from './loadYouTubeIframeApi'
import type { ReportPlayer, StagePlayer } from './StagePlayer'

const SAMPLE_EVERY_MS = 1000
const EMBEDDING_FORBIDDEN_CODES = [101, 150]

/** What the driver of a hosting service's player is given. */
export interface EmbeddedStart {
  report: ReportPlayer
  onReady: () => void
  signal: AbortSignal
}

const describeError = (code: number) =>
  EMBEDDING_FORBIDDEN_CODES.includes(code)
    ? text('This video cannot be played in an embedded player. Choose a video that allows embedding.')
    : text('YouTube could not play this video.')

function buildPlayer(
  { Player, PlayerState }: YouTubeApi,
  container: HTMLElement,
  address: URL,
  { report, onReady, signal }: Omit<EmbeddedStart, 'onReady'> & { onReady: (player: YouTubePlayer) => void },
) {
  let isReady = false
  // A refusal that comes before the player is ready is remembered here and reported after
  // `onReady`.
  let wasRefusedEarly = false
  let hasEnded = false
  let sampler: ReturnType<typeof setInterval> | undefined

  const sample = () => {
    // `isReady` is tested first, since the player can't be asked before that, and after an abort
    // it has been destroyed.
    const state = isReady && !signal.aborted ? player.getPlayerState() : null
    // In other states, such as buffering, no sample is sent, so `isPlaying` keeps its last
    // reported value.
    if (state !== PlayerState.PLAYING && state !== PlayerState.PAUSED) return
    const duration = player.getDuration()
    const isPlaying = state === PlayerState.PLAYING
    report({
      sample: true,
      isPlaying,
      currentTime: player.getCurrentTime(),
      ...(duration > 0 && { duration }),
    })
  }
  const player = new Player(container, {
    host: address.origin,
    width: '100%',
    height: '100%',
    videoId: address.pathname.split('/').at(-1) ?? '',
    playerVars: Object.fromEntries(address.searchParams),
    events: {
      onReady() {
        if (signal.aborted) return
        isReady = true
        onReady(player)
        sample()
        if (wasRefusedEarly) report({ autoplayBlocked: true })
        sampler = setInterval(sample, SAMPLE_EVERY_MS)
      },
      onStateChange({ data: state }) {
        // With `loop=1` in the address the video starts over, so its end isn't news. Otherwise an
        // end counts once, until `PLAYING` clears `hasEnded`; buffering in between doesn't clear
        // it.
        const endsNow = state === PlayerState.ENDED && !hasEnded && address.searchParams.get('loop') !== '1'
        if (state === PlayerState.ENDED || state === PlayerState.PLAYING)
          hasEnded = state === PlayerState.ENDED
        report({
          isBuffering: state === PlayerState.BUFFERING,
          ...(state === PlayerState.PLAYING && { isPlaying: true }),
          ...(state === PlayerState.PAUSED && { isPlaying: false }),
          ...(endsNow && { isPlaying: false, ended: true }),
        })
        sample()
      },
      onAutoplayBlocked() {
        if (isReady) report({ autoplayBlocked: true })
        else wasRefusedEarly = true
      },
      onError({ data: code }) {
        clearInterval(sampler)
        report({ error: describeError(code) })
      },
    },
  })
  signal.addEventListener('abort', () => {
    clearInterval(sampler)
    player.destroy()
  })
}

/** Builds YouTube's player into an element. Commands before it is ready are dropped. */
export function startYouTubePlayer(host: HTMLElement, embedSrc: string, start: EmbeddedStart): StagePlayer {
  const { report, signal } = start
  let ready: YouTubePlayer | null = null
  const onReady = (player: YouTubePlayer) => {
    ready = player
    start.onReady()
  }
  loadYouTubeIframeApi().then(
    (api) => {
      // The abort may have come while the script was loading; building now would leave a player
      // that nobody destroys.
      if (signal.aborted) return
      // YouTube's script replaces the element it is given with its frame. A throwaway container
      // keeps `host` itself in the page for the next start.
      const container = document.createElement('div')
      host.replaceChildren(container)
      buildPlayer(api, container, new URL(embedSrc), { report, onReady, signal })
      // Runs after the abort listener in `buildPlayer`, so the player is destroyed before its
      // element is removed.
      signal.addEventListener('abort', () => {
        ready = null
        host.replaceChildren()
      })
    },
    () => report({ error: YOUTUBE_LOAD_FAILED }),
  )
  return {
    play: () => ready?.playVideo(),
    pause: () => ready?.pauseVideo(),
    seekTo: (seconds) => ready?.seekTo(seconds, true),
    setMuted: (isMuted) => (isMuted ? ready?.mute() : ready?.unMute()),
    setVolume: (volume) => ready?.setVolume(volume),
  }
}
