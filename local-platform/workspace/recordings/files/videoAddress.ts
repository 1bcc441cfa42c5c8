import type { Caller } from '../../../accounts/users/callers'
import { SIGN_INS } from '../../../accounts/users/signIns'
import { USERS } from '../../../accounts/users/users'
import { findReplayFor } from '../../../events/replays/replayAccess'
import type { Platform } from '../../../platform'
import { mayWatchByLink, recordingRoleOf } from '../recordingAccess'
import { RECORDINGS, type StoredRecording } from '../recordingRecords'
import { findByViewOnlyLink } from '../viewOnlyLinks'

const PURPOSE = 'recording video'
/** How long an address stays the same. It works for twice this time. */
const STEP_MS = 3 * 3_600_000

/** Pages recognize signed addresses by this parameter, and ignore it when they compare them. */
export const SIGNATURE_PARAMETER = 'X-Amz-Signature'

/**
 * The person who watches: a signed-in caller or a stranger, and whether they used the share link.
 */
export interface Watcher {
  caller: Caller | null
  isByLink?: boolean
  /** The registration by which they watch it as the replay of an event. */
  registrationId?: string
  /** Set if they watch by a link that staff have made. */
  viewOnlyLinkId?: string
}

interface Pass {
  recordingId: string
  signInId?: string
  isByLink?: boolean
  registrationId?: string
  viewOnlyLinkId?: string
  until: number
}

/** A video element sends no token, so its address says who watches. That is checked again with every request. */
export function videoAddressOf(
  platform: Platform,
  recordingId: string,
  { caller, ...watcher }: Watcher,
): string {
  const until = (Math.floor(platform.clock.now() / STEP_MS) + 2) * STEP_MS
  const pass: Pass = { ...watcher, recordingId, signInId: caller?.signIn.id, until }
  const signature = platform.seals.seal(PURPOSE, pass)
  return `${platform.origin}/api/recording/${recordingId}/video?${SIGNATURE_PARAMETER}=${signature}`
}

/** The recording behind a signed address, as long as its watcher may still see it. */
export function openVideoAddress(platform: Platform, id: string, signature: unknown): StoredRecording | null {
  const pass = platform.seals.open<Pass>(PURPOSE, signature)
  if (pass?.recordingId !== id || pass.until <= platform.clock.now()) return null
  const recording = platform.records.of(RECORDINGS).get(id)
  if (!recording) return null
  if (pass.registrationId) return findReplayFor(platform, pass.registrationId)?.id === id ? recording : null
  if (pass.viewOnlyLinkId) {
    const linked = findByViewOnlyLink(platform, { id: pass.viewOnlyLinkId })
    return linked?.recording.id === id ? recording : null
  }
  const caller = findCaller(platform, pass.signInId)
  const mayWatch = pass.isByLink
    ? mayWatchByLink(platform, caller, recording)
    : caller && recordingRoleOf(platform, caller, recording)
  return mayWatch ? recording : null
}

/** Who is behind a sign-in that a signed address names; null once it has ended. */
export function findCaller({ records, callers, clock }: Platform, signInId = ''): Caller | null {
  const signIn = records.of(SIGN_INS).get(signInId)
  if (!signIn || signIn.endedAt || Date.parse(signIn.expiresAt) <= clock.now()) return null
  const user = records.of(USERS).get(signIn.userId)
  return user && callers.describe(user, signIn)
}
