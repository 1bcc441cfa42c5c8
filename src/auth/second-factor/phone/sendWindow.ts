import type { Translate } from '@/lib/language/translate'
import { formatMinuteClock } from '@/lib/time/formats'
import { CODE_TEXTS, WAIT_TEXTS } from '../../doorTexts'

/** What is known about when texts may be asked for; a time is 0 where nothing is known. */
export interface SendTimes {
  /** The time from which another text may be asked for. Each new value allows one text. */
  readonly resendAfter: number
  /** Before this no text may be asked for at all. */
  readonly sendAfter: number
  /** The last `resendAfter` that was used up. */
  readonly usedResendTime: number
  readonly isSent: boolean
}

/** "closed": no further text in this verification. */
export type SendWindow =
  | { readonly at: 'open' | 'closed' }
  | { readonly at: 'waiting'; readonly untilMs: number }

const knownTime = (value: number | undefined): number =>
  value !== undefined && value > 0 && Number.isFinite(value) ? value : 0

/** Whether a text may be asked for now. */
export function readSendWindow(times: SendTimes, nowMs: number): SendWindow {
  const resendAfter = times.isSent ? knownTime(times.resendAfter) : 0
  if (times.isSent && !resendAfter) return { at: 'closed' }
  const untilMs = Math.max(resendAfter, knownTime(times.sendAfter))
  if (nowMs < untilMs) return { at: 'waiting', untilMs }
  return { at: times.isSent && resendAfter <= times.usedResendTime ? 'closed' : 'open' }
}

/** A wait as a clock: "0:45". A second that has begun counts whole. */
export const formatWait = (waitMs: number): string => formatMinuteClock(Math.ceil(waitMs / 1_000))

interface WaitNoteOptions {
  readonly isSent: boolean
  readonly isRateLimited: boolean
  readonly nowMs: number
}

/** Says why no text can be asked for now; empty while one can. */
export function describeSendWindow(
  window: SendWindow,
  { isSent, isRateLimited, nowMs }: WaitNoteOptions,
  t: Translate,
): string {
  if (window.at !== 'waiting') return window.at === 'open' ? '' : t(CODE_TEXTS.resendNote)
  const time = formatWait(window.untilMs - nowMs)
  if (isRateLimited) return t(WAIT_TEXTS.tryAgain, { time })
  return t(isSent ? WAIT_TEXTS.requestAnother : WAIT_TEXTS.requestFirst, { time })
}
