import { wait } from '@/lib/async/wait'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import {
  INTRO_BLACKOUT_POINT_MS,
  INTRO_BLACKOUT_POINT_REDUCED_MS,
  INTRO_CLOCK_SLACK_MS,
  INTRO_LOAD_TIMEOUT_MS,
  INTRO_MOTION_WAIT_CAP_MS,
  INTRO_MUSIC_POINT_MS,
  INTRO_PLAYBACK_TIMEOUT_MS,
  INTRO_READY_TIMEOUT_MS,
} from './introTimings'

const POLL_MS = 16
const TOLERANCE_MS = 40

/** Why an intro is over. */
export type IntroCompletionReason =
  | 'skip'
  | 'ended'
  | 'media-error'
  | 'load-timeout'
  | 'playback-failed'
  | 'playback-timeout'
  | 'motion-timeout'
  | 'music-ended'
  | 'ready-timeout'
  | 'streams-ready'

/** How far a showing is: "connecting" is the wait for the room after the music. */
export type IntroStage = 'loading' | 'moving' | 'connecting'

export interface IntroShowing {
  video: Pick<HTMLVideoElement, 'currentTime' | 'paused' | 'addEventListener'>
  holdForMusic: boolean
  isReady: () => boolean
  onStage: (stage: IntroStage) => void
  /** The picture turns black, whatever the stage. */
  onBlackout: () => void
  /** Called until the signal aborts; the first call counts. */
  complete: (reason: IntroCompletionReason) => void
  signal: AbortSignal
}

async function waitUntil(isThere: () => boolean, limitMs: number, signal: AbortSignal): Promise<boolean> {
  const deadline = Date.now() + limitMs
  while (!isThere() && Date.now() < deadline && (await wait(POLL_MS, signal)));
  return isThere()
}

/** Waits for a position in the clip, but not long if it stalls. False if the showing has ended. */
async function reach({ video, signal }: IntroShowing, pointMs: number): Promise<boolean> {
  const leftMs = () => Math.max(0, pointMs - video.currentTime * 1_000)
  const deadline = Date.now() + leftMs() + INTRO_CLOCK_SLACK_MS
  do await wait(Math.min(leftMs(), deadline - Date.now()), signal)
  while (leftMs() > TOLERANCE_MS && !video.paused && Date.now() < deadline && !signal.aborted)
  return !signal.aborted
}

async function followClip(showing: IntroShowing): Promise<void> {
  const { video, holdForMusic, isReady, onStage, onBlackout, complete, signal } = showing
  if (holdForMusic) void wait(INTRO_PLAYBACK_TIMEOUT_MS, signal).then(() => complete('playback-timeout'))
  else onStage('moving')
  const isMoving = await waitUntil(() => video.currentTime > 0, INTRO_MOTION_WAIT_CAP_MS, signal)
  if (signal.aborted || (holdForMusic && !isMoving)) return complete('motion-timeout')
  onStage('moving')

  const blackoutMs = prefersReducedMotion() ? INTRO_BLACKOUT_POINT_REDUCED_MS : INTRO_BLACKOUT_POINT_MS
  void reach(showing, blackoutMs).then((isReached) => isReached && onBlackout())
  if (!(await reach(showing, INTRO_MUSIC_POINT_MS))) return
  if (isReady()) return complete('music-ended')
  onStage('connecting')
  complete((await waitUntil(isReady, INTRO_READY_TIMEOUT_MS, signal)) ? 'streams-ready' : 'ready-timeout')
}

/** Follows one showing of the intro by the clip's own clock, up to its reason to end. */
export function followIntro(showing: IntroShowing): void {
  const { video, complete, signal } = showing
  const loading = new AbortController()
  void wait(INTRO_LOAD_TIMEOUT_MS, loading.signal).then((isLate) => isLate && complete('load-timeout'))
  const begin = () => {
    loading.abort()
    void followClip(showing)
  }
  video.addEventListener('playing', begin, { once: true, signal })
  video.addEventListener('ended', () => complete('ended'), { signal })
  video.addEventListener('error', () => complete('media-error'), { signal })
}
