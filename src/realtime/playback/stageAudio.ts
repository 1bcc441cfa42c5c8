/**
 * Keeps a meeting audible: through the browser's rule that sound needs a gesture, and after the operating system took
 * the sound away for a call or an alarm. There is one of it for the page.
 */
import { isNativeVoiceAvailable } from '@/lib/platform/nativeVoice'
import { announceAudioEvent, EXTERNAL_INTERRUPTION_EVENT, REMOTE_AUDIO_REPLAY_EVENT } from './audioEvents'
import { showAutoplayButton } from './autoplayButton'
import { type BrowserAudioSession, type InterruptionCallbacks, InterruptionWatch } from './InterruptionWatch'
import { isHalted, UnlockContext } from './UnlockContext'

const AUDIO_RESUME_MIN_GAP_MS = 2000
const AUDIO_RESUME_RETRY_GAP_MS = 500
const AUDIO_RESUME_RETRY_DELAYS_MS = [2000, 6000]
const GESTURES = ['pointerdown', 'keydown', 'touchend']
const STATE_EVENT = 'audio-context-state-changed'

type StateListener = (state: string, previous: string | undefined) => void

/** What is needed of the media engine. */
export interface MediaSdkAudio {
  onAutoplayFailed?: (() => void) | undefined
  resumeAudioContext?: () => unknown
  on?: (event: typeof STATE_EVENT, listener: StateListener) => void
  off?: (event: typeof STATE_EVENT, listener: StateListener) => void
}

let ownsAudio: (() => boolean) | null = null
let isInterruptedFromOutside = false
let gesture: 'not-asked' | 'awaited' | 'given' = 'not-asked'
let sdk: MediaSdkAudio | null = null
let sdkState: string | undefined
let lastResumeAt = 0
let isResumePending = false
let retries: ReturnType<typeof setTimeout>[] = []
let watch: InterruptionWatch | null = null
/** An interruption outlasted its watch: the next watch reads a suspended context as still interrupted. */
let isInterruptionCarried = false
/** Raised whenever the answers to earlier resume calls no longer count. */
let generation = 0

const unlockContext = new UnlockContext((state) => {
  if (state === 'running' || state === 'closed') isInterruptionCarried = false
  watch?.reportAudioSourceState('unlock', state)
})

/** Whether the page plays the meeting's sound, and not the phone's native voice engine. */
const isStageAudioOwner = () => (ownsAudio ? ownsAudio() : !isNativeVoiceAvailable())

/** Whether the operating system holds the sound. */
export const isExternalAudioInterrupted = () => isInterruptedFromOutside

const mayResume = () => !isInterruptedFromOutside && isStageAudioOwner()

export function cancelAudioResumeRetries() {
  for (const timer of retries) clearTimeout(timer)
  retries = []
  isResumePending = false
}

/** Frees the audio device and ends all retries, when the page no longer plays a meeting. */
export function resetStageAudio() {
  unlockContext.close()
  watch?.stop()
  cancelAudioResumeRetries()
  generation += 1
  sdkState = undefined
  lastResumeAt = 0
  isInterruptionCarried = false
}

/** Says from now on whether the page owns the sound; returns the function that takes this back. */
export function registerStageAudioGate(predicate: () => boolean): () => void {
  ownsAudio = predicate
  if (!predicate()) resetStageAudio()
  return () => {
    if (ownsAudio !== predicate) return
    ownsAudio = null
    if (!isStageAudioOwner()) resetStageAudio()
  }
}

/** Tells that the operating system took the sound or gave it back. Nothing resumes in between. */
export function setExternalAudioInterruption(interrupted: boolean) {
  if (interrupted === isInterruptedFromOutside) return
  isInterruptedFromOutside = interrupted
  if (interrupted) cancelAudioResumeRetries()
  announceAudioEvent(EXTERNAL_INTERRUPTION_EVENT, { interrupted })
}

/** Starts every paused live picture and sound of the page again, but for those that are paused on purpose. */
function replayStageMedia() {
  if (isInterruptedFromOutside) return
  if (isStageAudioOwner()) unlockContext.resume()
  for (const media of document.querySelectorAll<HTMLMediaElement>('audio, video:not([data-frozen])'))
    if (media.srcObject && media.paused) media.play().catch(() => undefined)
}

/** Asks the media engine to resume; `onAnswer` is called only while the answer still counts. */
async function askSdkToResume(onAnswer: (hasResumed: boolean) => void) {
  if (!sdk?.resumeAudioContext) return
  const askedIn = generation
  let hasResumed = true
  try {
    const answer = sdk.resumeAudioContext()
    if (!(answer instanceof Promise)) return
    await answer
  } catch {
    hasResumed = false
  }
  if (askedIn === generation && isStageAudioOwner()) onAnswer(hasResumed)
}

function resumeAudioContextThrottled(minGapMs = AUDIO_RESUME_MIN_GAP_MS) {
  if (!mayResume() || Date.now() - lastResumeAt < minGapMs) return
  lastResumeAt = Date.now()
  void askSdkToResume((hasResumed) => {
    if (!hasResumed) return void (lastResumeAt = 0)
    replayStageMedia()
    announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT)
  })
  replayStageMedia()
}

/** Resumes the sound; with `retry` twice more in the next seconds. */
export function resumeStageAudio({ retry = false } = {}) {
  if (!mayResume()) return
  resumeAudioContextThrottled()
  if (!retry) return
  cancelAudioResumeRetries()
  isResumePending = true
  retries = AUDIO_RESUME_RETRY_DELAYS_MS.map((delayMs) =>
    setTimeout(() => resumeAudioContextThrottled(AUDIO_RESUME_RETRY_GAP_MS), delayMs),
  )
}

/** Uses a gesture to make the browser allow sound. */
export function unlockStageAudio() {
  if (!isStageAudioOwner()) return
  unlockContext.playSilence()
  replayStageMedia()
}

function unlockOnGesture() {
  if (!isStageAudioOwner()) return
  gesture = 'given'
  unlockStageAudio()
  for (const name of GESTURES) window.removeEventListener(name, unlockOnGesture, true)
}

/** Unlocks the sound at the person's next press, key or touch. */
export function installGestureAudioUnlock() {
  if (gesture !== 'not-asked') return
  gesture = 'awaited'
  for (const name of GESTURES) window.addEventListener(name, unlockOnGesture, true)
}

function handleSdkAudioContextState(state: string, previous: string | undefined) {
  if (!isStageAudioOwner()) return
  if (state === 'interrupted' && sdkState !== state) generation += 1
  sdkState = state
  watch?.reportAudioSourceState('sdk', state)
  if (state === 'interrupted' || previous === 'interrupted') isResumePending = true
  const isBack = previous === 'interrupted' || (state === 'running' && previous !== state)
  if (state === 'interrupted' || !isResumePending || !isBack) return
  if (state === 'running') cancelAudioResumeRetries()
  resumeAudioContextThrottled(AUDIO_RESUME_RETRY_GAP_MS)
}

/** Follows the media engine's audio context, and offers a button when the browser keeps its sound back. */
export function bindMediaSdkAudio(next: MediaSdkAudio | null | undefined) {
  if (!next) return
  if (sdk && sdk !== next) {
    sdk.off?.(STATE_EVENT, handleSdkAudioContextState)
    sdkState = undefined
    generation += 1
    watch?.reportAudioSourceState('sdk', 'closed')
  }
  if (sdk !== next) next.on?.(STATE_EVENT, handleSdkAudioContextState)
  sdk = next
  next.onAutoplayFailed = () => {
    replayStageMedia()
    showAutoplayButton(() => {
      unlockStageAudio()
      // The media engine's audio graph, which measures who speaks, was held back as well.
      void askSdkToResume(() => {})
      // The engine's own players are not in the document, so only their owners can start them.
      announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT)
    })
  }
}

/**
 * Brings the sound back whenever the person returns to the page; returns the function that ends
 * this.
 */
export function installAudioResumeOnFocus(): () => void {
  const listening = new AbortController()
  const resume = () => {
    if (document.hidden) return
    replayStageMedia()
    if (!watch?.isInterrupted && isHalted(sdkState)) resumeStageAudio({ retry: true })
  }
  document.addEventListener('visibilitychange', resume, listening)
  window.addEventListener('pageshow', resume, listening)
  window.addEventListener('focus', resume, listening)
  return () => listening.abort()
}

function tryToEndInterruption() {
  if (isHalted(sdkState))
    void askSdkToResume((hasResumed) => {
      if (!hasResumed) return
      sdkState = 'running'
      watch?.reportAudioSourceState('sdk', sdkState)
    })
  if (isHalted(unlockContext.state)) unlockContext.resume()
  else watch?.reportAudioSourceState('unlock', unlockContext.state)
}

/**
 * Tells when a call or an alarm takes the sound and when it is over; returns the function that ends
 * the watch.
 */
export function watchAudioSessionInterruptions(
  options: InterruptionCallbacks & { audioSession?: BrowserAudioSession | null },
): () => void {
  const wasInterrupted = isInterruptionCarried || watch?.isInterrupted
  watch?.stop()
  generation += 1
  const mine = new InterruptionWatch({
    ...options,
    isOwner: isStageAudioOwner,
    tryToResume: tryToEndInterruption,
  })
  watch = mine
  const isTaken = (state?: string) => state === 'interrupted' || (state === 'suspended' && wasInterrupted)
  mine.hearSession()
  if (isTaken(sdkState)) mine.reportAudioSourceState('sdk', 'interrupted')
  if (isTaken(unlockContext.state)) mine.reportAudioSourceState('unlock', 'interrupted')
  return () => {
    if (watch !== mine) return
    isInterruptionCarried = mine.isInterrupted && isHalted(unlockContext.state)
    mine.stop()
    watch = null
    sdkState = undefined
    generation += 1
  }
}
