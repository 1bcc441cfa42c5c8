import type { Studio } from '../state/Studio'
import { handleToggleMicPreference, isMicrophoneOff } from './toggleMicrophone'

const ROLES =
  'button link menuitem checkbox switch tab option dialog alertdialog menu slider radio combobox listbox'
const USES_KEYS = [
  'input, textarea, select, video, audio, button, summary, a[href], [contenteditable]:not([contenteditable="false"])',
  ...ROLES.split(' ').map((role) => `[role="${role}"]`),
].join(', ')

/** Whether a key is the page's to use: no field or control has the focus, and no other handler has claimed it. */
const isPageKey = ({ target, defaultPrevented }: KeyboardEvent): boolean =>
  !defaultPrevented && !(target instanceof Element && target.closest(USES_KEYS))

const isPlainSpace = (event: KeyboardEvent) =>
  event.code === 'Space' &&
  !event.repeat &&
  !(event.altKey || event.metaKey || event.ctrlKey || event.shiftKey)

/** Holding the space bar talks while the microphone is off. */
export function followPushToTalk(studio: Studio, signal: AbortSignal): void {
  let isHolding = false
  /** The mute of the last release, while it is on its way: the session does not show it yet. */
  let release: Promise<void> | null = null

  const press = (event: KeyboardEvent) => {
    if (!isPlainSpace(event) || !isPageKey(event)) return
    const { nativeVoiceNeedsReconnect, nativeVoiceCallInterrupted, microphonePendingOn } = studio.media.get()
    if (studio.role.get().areControlsLocked || nativeVoiceNeedsReconnect || nativeVoiceCallInterrupted) return
    event.preventDefault()
    if (!release && (microphonePendingOn || !isMicrophoneOff(studio))) return
    isHolding = true
    release = null
    void handleToggleMicPreference(studio, { unmute: true })
  }
  const letGo = () => {
    if (!isHolding) return
    isHolding = false
    const mute = handleToggleMicPreference(studio, { mute: true }).finally(() => {
      if (release === mute) release = null
    })
    release = mute
  }
  window.addEventListener('keydown', press, { signal })
  window.addEventListener('keyup', (event) => event.code === 'Space' && letGo(), { signal })
  window.addEventListener('blur', letGo, { signal })
  signal.addEventListener('abort', letGo)
}
