import { ANDROID_VOLUME_HINT, isAndroidUserAgent } from '@/entry/prejoin/entryRules'
import { translate } from '@/lib/language/translate'
import { markLiveSession } from '@/lib/live/liveSession'
import { toast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'

/** Keeps releases, updates and a lapsed sign-in from taking the person out of the meeting. */
export function keepPageLive(_: Studio, signal: AbortSignal): void {
  signal.addEventListener('abort', markLiveSession())
}

/** Says once on Android where the volume went when the microphone opened. */
export function hintAtAndroidVolume({ media }: Studio, signal: AbortSignal): void {
  if (!isAndroidUserAgent(navigator)) return
  const { title, description, duration } = ANDROID_VOLUME_HINT
  let isDue = true
  const hint = (isInCall: boolean) => {
    if (!isInCall || !isDue) return
    isDue = false
    toast(translate(title), { description: translate(description), duration })
  }
  watch(
    media,
    ({ joined, isMuted, remoteUsers }) => joined && !isMuted && remoteUsers.length > 0,
    hint,
    signal,
  )
}
