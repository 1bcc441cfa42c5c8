import type { Studio } from '../state/Studio'
import { handleToggleMicPreference, isMicrophoneOff } from './toggleMicrophone'

const withRole = (roles: string) => roles.split(' ').map((role) => `[role="${role}"]`)

/** Elements that use the key themselves, for typing, moving or closing. */
const TAKES_KEYS = [
  'input, textarea, select, video, audio, [contenteditable]:not([contenteditable="false"])',
  ...withRole('dialog alertdialog menu menuitem listbox option combobox slider radio'),
].join(', ')
const IS_PRESSED = ['button, summary, a[href]', ...withRole('button link checkbox switch tab')].join(', ')

/**
 * On the microphone's own button, too, the space bar only unmutes while it is held. Enter switches
 * the microphone on.
 */
const MICROPHONE_BUTTON = '[data-microphone-button]'

const isPlainSpace = (event: KeyboardEvent) =>
  event.code === 'Space' &&
  !event.repeat &&
  !(event.altKey || event.metaKey || event.ctrlKey || event.shiftKey)

/** After any of these, the browser may never tell that the key was let go. */
const ENDS_OF_KEYS = ['blur', 'pagehide', 'contextmenu', 'dragstart']

/**
 * While the microphone is off, holding the space bar unmutes it. The key then presses no button.
 */
export function followPushToTalk(studio: Studio, signal: AbortSignal): void {
  let isTalking = false
  /** The key is held to talk, so the focused element must not react to it. */
  let isTaken = false
  /**
   * After a click the focus stays on the clicked element, which doesn't mean that the next key is
   * for it. If the person got there with keys, it is.
   */
  let movesByKeys = false
  /** The running mute after the last release. The session doesn't show it yet. */
  let release: Promise<void> | null = null

  const canTalk = () =>
    release !== null || (!studio.media.get().microphonePendingOn && isMicrophoneOff(studio))

  const isForPage = (target: EventTarget | null): boolean => {
    if (!(target instanceof Element)) return true
    if (target.closest(MICROPHONE_BUTTON)) return canTalk()
    if (target.closest(TAKES_KEYS)) return false
    return !target.closest(IS_PRESSED) || (canTalk() && !movesByKeys)
  }

  const press = (event: KeyboardEvent) => {
    if (!isPlainSpace(event) || event.defaultPrevented || !isForPage(event.target)) return
    const { nativeVoiceNeedsReconnect, nativeVoiceCallInterrupted } = studio.media.get()
    if (studio.role.get().areControlsLocked || nativeVoiceNeedsReconnect || nativeVoiceCallInterrupted) return
    event.preventDefault()
    isTaken = true
    if (!canTalk()) return
    isTalking = true
    release = null
    void handleToggleMicPreference(studio, { unmute: true })
  }
  const stopTalking = () => {
    if (!isTalking) return
    isTalking = false
    const mute = handleToggleMicPreference(studio, { mute: true }).finally(() => {
      if (release === mute) release = null
    })
    release = mute
  }

  /**
   * Runs before all other listeners. A held key repeats, and could press a button that has received
   * the focus since.
   */
  const watchKeys = (event: KeyboardEvent) => {
    if (event.key === 'Tab' || event.key.startsWith('Arrow')) movesByKeys = true
    if (event.code === 'Space' && !event.repeat) isTaken = false
    if (event.code === 'Space' && isTaken) event.preventDefault()
    // A Mac does not tell of keys that are let go while this one is held.
    if (event.key === 'Meta') stopTalking()
  }
  const letGo = (event: KeyboardEvent) => {
    if (event.code !== 'Space') return
    if (isTaken) event.preventDefault()
    isTaken = false
    stopTalking()
  }
  const first = { signal, capture: true }
  window.addEventListener('keydown', watchKeys, first)
  window.addEventListener('keydown', press, { signal })
  window.addEventListener('keyup', letGo, first)
  window.addEventListener('pointerdown', () => (movesByKeys = false), first)
  for (const type of ENDS_OF_KEYS) window.addEventListener(type, stopTalking, { signal })
  signal.addEventListener('abort', stopTalking)
}
