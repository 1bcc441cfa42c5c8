/*
 * Hands out the session token for one given user, or throws. A token this tab already holds is
 * compared by the user id it carries, with no request. Without one, a token is restored from the
 * cookie and must match twice: by its own user id, then by the profile that the server returns for
 * it. Only after that is it stored and returned.
 */
import { isRecord } from '@protocol/fields'
import { statusOf } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { restoreTokenFromCookie } from '@/lib/session/authSessionRequests'
import {
  getAuthToken,
  getTokenUserId,
  isAuthSessionBlocked,
  isRestoreSuppressed,
  SESSION_REQUIRED_MESSAGE,
  setAuthToken,
} from '@/lib/session/tokenStore'
import { getUserId, type User } from '@/lib/session/user'

export const ACCOUNT_CHANGED_MESSAGE = text('Your account changed. Refresh the page, then retry.')

const NOT_VERIFIED = text('Could not verify your session. Please retry.')
const EXPIRED = text('Your session has expired. Sign in again, then retry.')

/** The user whom the server knows by this token alone. */
async function verifySessionProfile(token: string): Promise<User> {
  const request = { token, credentials: 'omit', cache: 'no-store', failsOn: 'unconfirmed' } as const
  const { user } = await requestJson('/auth/profile', request).catch((cause: unknown) => {
    // A 401 or 403 means that the token itself was refused, so the user has to sign in again. Any
    // other failure, such as a 500, proves nothing about the session and only asks for a retry.
    const isRefused = [401, 403].includes(statusOf(cause))
    throw new Error(isRefused ? EXPIRED : NOT_VERIFIED, { cause })
  })
  if (!isRecord(user)) throw new Error(NOT_VERIFIED)
  return user
}

function needSameUser(isSame: boolean): void {
  if (!isSame) throw new Error(ACCOUNT_CHANGED_MESSAGE)
}

/** The token of the user for whom the console was opened. Throws rather than act for somebody else. */
export async function ensureConsoleSessionToken(userId: string): Promise<string> {
  if (!userId || isAuthSessionBlocked()) throw new Error(SESSION_REQUIRED_MESSAGE)
  const current = getAuthToken()
  if (current) {
    needSameUser(getTokenUserId(current) === userId)
    return current
  }

  const restored = await restoreTokenFromCookie()
  if (!restored) throw new Error(SESSION_REQUIRED_MESSAGE)
  needSameUser(getTokenUserId(restored) === userId)
  needSameUser(getUserId(await verifySessionProfile(restored)) === userId)
  // Another tab may have signed out or in during the two waits.
  needSameUser(!isRestoreSuppressed() && !isAuthSessionBlocked() && ['', restored].includes(getAuthToken()))
  // The check above lets only an empty store or the restored token through, so this fills a gap
  // and never replaces another token.
  if (!getAuthToken()) setAuthToken(restored, { remember: true })
  return restored
}
