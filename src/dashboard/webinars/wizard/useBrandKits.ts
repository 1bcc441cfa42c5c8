/*
 * Loads the brand kits through a query whose key names user, account and team member, so that each
 * combination has its own cache entry.
 */
import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, firstText, recordOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'

/**
 * Shared, so that callers get the same array on each render until data arrives.
 */
const NO_KITS: readonly AnyRecord[] = []

/** The brand kits of the user's workspace. */
export function useBrandKits(currentUser: object | null | undefined): readonly AnyRecord[] {
  const user = recordOf(currentUser)
  const accountKey =
    firstText(user, 'account_id', 'accountId') || firstText(recordOf(user.account), 'id', '_id')
  const { data } = useQuery({
    queryKey: [
      'brand-kits',
      firstText(user, 'id', '_id', 'email'),
      accountKey,
      firstText(user, 'teamMemberId', 'team_member_id'),
    ],
    queryFn: () => apiClient.entities.BrandKit.list(),
  })
  return data ?? NO_KITS
}
