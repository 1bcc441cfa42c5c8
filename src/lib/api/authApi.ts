import { isRecord, recordOf, type AnyRecord } from '@protocol/fields'
import { unwrapRecord } from '@/lib/api/answers'
import { apiRequest } from '@/lib/api/apiRequest'
import type { AccountDeletionStatus } from '@/lib/session/accountDeletion'
import { signOutCurrentUser } from '@/lib/session/endSession'
import { getTokenUserId, isDurableSessionConfirmed, setAuthToken } from '@/lib/session/tokenStore'
import type { User } from '@/lib/session/user'

const readProfile = (answer: unknown): User => {
  const profile = unwrapRecord<User>(answer, ['user', 'data'])
  if (!profile) throw new Error('The profile could not be read. Please try again.')
  return profile
}

/** The calls of the signed-in user's own account. */
export const authApi = {
  /** Signs the user out here, in the other tabs and on the server. True when the page may leave. */
  logout: signOutCurrentUser,

  /** The signed-in user; with `authToken` the user of that token instead. */
  async me({ authToken }: { authToken?: string } = {}): Promise<User> {
    const options = authToken === undefined ? {} : { authToken }
    return readProfile(await apiRequest('GET', '/auth/profile', null, options))
  },

  /** Changes the named fields of the profile and returns the whole of it. */
  updateMe: async (changes: object): Promise<User> =>
    readProfile(await apiRequest('PATCH', '/auth/profile', changes)),

  /** Stores devices and room that this user prefers; what is not named stays. */
  async updateDevicePreferences(preferences: object): Promise<AnyRecord> {
    const answer = await apiRequest('PATCH', '/auth/device-preferences', preferences)
    return unwrapRecord(answer, ['preferences', 'data']) ?? {}
  },

  /** How far the deletion of this account is. With a status token it can be asked after the session ended. */
  async getAccountDeletionStatus(statusToken?: string): Promise<AccountDeletionStatus> {
    const options = statusToken ? { authToken: statusToken } : {}
    const answer = await apiRequest('GET', '/auth/account-deletion-status', null, options)
    return isRecord(answer) && isRecord(answer.data) ? answer.data : (answer as AccountDeletionStatus)
  },

  /** Asks for the deletion of the account; `pending` true means that it was accepted and runs. */
  deleteAccount: (password: string, confirmation: string): Promise<AccountDeletionStatus> =>
    apiRequest<AccountDeletionStatus>('POST', '/auth/delete-account', { password, confirmation }),

  /**
   * Ends every copy of this session's token; the answer holds a new one. Meetings in this browser
   * go on, because they recognize it by `registrationDevice`.
   */
  async changePassword(oldPassword: string, newPassword: string, registrationDevice: string): Promise<void> {
    const change = { oldPassword, newPassword, registrationDevice }
    const { token } = recordOf(await apiRequest('POST', '/auth/change-password', change))
    // Meanwhile another tab may have signed out, or in as somebody else.
    if (typeof token !== 'string' || getTokenUserId(token) !== getTokenUserId()) return
    // A session that only this tab has must not take the place of another tab's.
    setAuthToken(token, { remember: isDurableSessionConfirmed() })
  },
}
