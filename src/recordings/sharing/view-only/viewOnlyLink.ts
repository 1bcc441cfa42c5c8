/*
 * Decides whether a view-only link can be made for a recording and, when it cannot, what staff are
 * told. Codes from an earlier error or from the recording's eligibility go through one table that
 * picks the icon, tone and refresh offer, while the wording comes from the error, the recording or
 * a fixed text. The checks run in a set order and the first that applies wins. A second, separate
 * check tells whether an open link of this kind exists already.
 */
import { Ban, Clock, type LucideIcon, UserLock, VideoOff } from 'lucide-react'
import { recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { isViewOnly, type Recording } from '../../record/recording'

/** Why staff cannot make a view-only link. */
export interface ViewOnlyBlocker {
  icon: LucideIcon
  tone: 'muted' | 'amber'
  /** It may pass, so a refresh is offered. */
  refreshable: boolean
  reason: string
}

const FINAL = { icon: Ban, tone: 'muted', refreshable: false } as const
const PASSING = { icon: Clock, tone: 'amber', refreshable: true } as const

/** The codes that block the button until the recording changes. */
const BLOCKING_CODES = new Map<unknown, Omit<ViewOnlyBlocker, 'reason'>>([
  ['RECORDING_NOT_READY', PASSING],
  ['RECORDING_UNAVAILABLE', { ...FINAL, icon: VideoOff }],
  ['VIEW_AS_SHARE_BLOCKED', FINAL],
])

/**
 * An error whose code is not in the table gives false here, although blockerOf would still turn it
 * into a final blocker.
 */
export const isBlockingError = (error: unknown): error is Error =>
  error instanceof Error && BLOCKING_CODES.has(recordOf(error).code)

/**
 * An unknown or missing code counts as final, so no refresh is offered for a reason that is not
 * known to pass.
 */
const blockerOf = (code: unknown, reason: string): ViewOnlyBlocker => ({
  ...(BLOCKING_CODES.get(code) ?? FINAL),
  reason,
})

/** The first reason against a view-only link; null when one can be made. */
export function getViewOnlyLinkBlocker(
  recording: Recording,
  isOfOtherAccount: boolean,
  blockedError?: Error | null,
): ViewOnlyBlocker | null {
  const { eligible, code, reason } = recordOf(recording.viewOnlyLinkEligibility)
  // An error from an earlier attempt outranks what the recording says about itself, since the
  // recording may have been loaded before it.
  if (blockedError) return blockerOf(recordOf(blockedError).code, blockedError.message)
  if (isOfOtherAccount)
    return {
      ...FINAL,
      icon: UserLock,
      reason: text('Owned by another account — copy from the owner’s account.'),
    }
  // Only an explicit false blocks here. When eligibility is missing, the older fields below
  // decide.
  if (eligible === false)
    return blockerOf(code, textOf(reason) || text('A view-only link isn’t available for this recording.'))
  if (recording.publicShareBlocked)
    return { ...FINAL, reason: text('Public links aren’t available for clinic recordings.') }
  if (recording.replayExpired)
    return {
      ...FINAL,
      reason: text('The replay window has ended, so a public view-only link is no longer available.'),
    }
  if (recording.status === 'processing')
    return { ...PASSING, reason: text('Still processing — link will be available once ready.') }
  // Video must be reported as true; an unknown value falls through to the refreshable blocker
  // below.
  if (recording.status === 'ready' && recording.hasVideo === true) return null
  return {
    icon: VideoOff,
    tone: 'muted',
    refreshable: true,
    reason: text('Video isn’t playable yet — no view-only link available.'),
  }
}

/** Whether the recording has a public link with downloads and exports off. */
export function hasViewOnlyLink(recording: Recording): boolean {
  const { allowDownload, allowExport } = recordOf(recording.shareSettings)
  const isOpen =
    recording.hasActiveViewOnlyLink === true && recording.access_type === 'public' && !recording.expired
  // Both settings must be stored as false. A missing setting does not count as switched off.
  return isOpen && !isViewOnly(recording) && allowDownload === false && allowExport === false
}
