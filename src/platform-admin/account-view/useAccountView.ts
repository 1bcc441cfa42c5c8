import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useReducer, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { type AnyRecord, recordOf } from '@protocol/fields'
import type { AccountViewScreenId } from '@protocol/staff'
import { useAction } from '@/components/actions/useAction'
import type { WorkspaceAccount } from '@/console/data/account'
import { statusOf } from '@/lib/api/ApiError'
import { normalizeApiRecord } from '@/lib/api/recordSpellings'
import { serverNow } from '@/lib/time/serverNow'
import type { AccountViewVisit } from '@/recordings/library/libraryPage'
import { platformAdminApi } from '../client'

/** What comes with every screen. */
export interface AccountView {
  customer: { id: string; name: string; email: string; role: string }
  account: WorkspaceAccount
  expiresAt: string
}

/** What stands under the warning strip. */
export type AccountViewContent =
  | { at: 'loading' | 'ended' | 'exiting' }
  | { at: 'failed'; error: Error; retry: () => void }
  | { at: 'showing'; accountView: AccountView; screen: AnyRecord }

/** Whether a failure says that the server no longer serves the account view. */
const isAccountViewGone = (error: unknown): boolean => [401, 403, 404].includes(statusOf(error))

/** Whether a refused view-only link ends the account view, or only concerns this recording. */
export function endsAccountViewOnShare(error: unknown): boolean {
  const { status, code } = recordOf(error)
  if (status === 401 || code === 'VIEW_AS_ENDED' || code === 'VIEW_AS_MFA_REQUIRED') return true
  return status === 403 && code !== 'VIEW_AS_SHARE_BLOCKED'
}

/** Timers stop while a tab sleeps, so the time is also checked when the page is shown again. */
function useExpiry(expiresAt: string | undefined, onExpired: () => void) {
  useEffect(() => {
    if (!expiresAt) return undefined
    const leftMs = () => Date.parse(expiresAt) - serverNow()
    const timer = setTimeout(onExpired, Math.max(0, leftMs()))
    const check = () => leftMs() <= 0 && onExpired()
    document.addEventListener('visibilitychange', check)
    return () => {
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', check)
    }
  }, [expiresAt, onExpired])
}

/** Ends the account view on the server, and returns to the user whom it was started from. */
function useExit(visitId: string, customerId: string | undefined) {
  const navigate = useNavigate()
  const { adminSearch } = recordOf(useLocation().state)
  function leave() {
    const query = new URLSearchParams(typeof adminSearch === 'string' ? adminSearch : '')
    query.set('tab', 'system')
    query.set('platformTab', 'users')
    if (customerId && !query.has('platformUser')) query.set('platformUser', customerId)
    void navigate(`/Dashboard?${query}`, { replace: true })
  }
  const end = () =>
    platformAdminApi.endAccountView(visitId).catch((error: unknown) => {
      if (!isAccountViewGone(error)) throw error
    })
  return useAction(end, { showsErrorInPlace: true, onDone: leave })
}

function openRequests(visitId: string, end: () => void) {
  const endingIf = (ends: (error: unknown) => boolean) => (error: unknown) => {
    if (ends(error)) end()
    throw error
  }
  const read = (screen: AccountViewScreenId, params: Record<string, string>, signal: AbortSignal) =>
    platformAdminApi.accountView(visitId, screen, params, signal).catch(endingIf(isAccountViewGone))
  const library: AccountViewVisit = {
    id: visitId,
    read: (params, signal) => read('recordings', params, signal),
    copyViewOnlyLink: (recordingId) =>
      platformAdminApi
        .copyAccountViewRecordingLink(visitId, recordingId)
        .catch(endingIf(endsAccountViewOnShare)),
  }
  return { read, library }
}

/** One account view and the chosen screen. Once the account view has ended, late answers are ignored. */
export function useAccountView(visitId: string, screenId: AccountViewScreenId) {
  const [hasEnded, end] = useReducer(() => true, false)
  const [accountView, setAccountView] = useState<AccountView | null>(null)
  const { read, library } = useMemo(() => openRequests(visitId, end), [visitId])
  const exit = useExit(visitId, accountView?.customer.id)
  useExpiry(accountView?.expiresAt, end)

  // The recordings library asks for its own pages.
  const isLoadedHere = screenId !== 'recordings'
  const query = useQuery({
    queryKey: ['account-view', visitId, screenId],
    async queryFn({ signal }) {
      const { screen, ...rest } = await read(screenId, {}, signal)
      if (!signal.aborted) setAccountView(rest as unknown as AccountView)
      return recordOf(normalizeApiRecord(screen))
    },
    enabled: isLoadedHere && !hasEnded,
    retry: false,
    gcTime: 0,
  })

  function describe(): AccountViewContent {
    if (hasEnded) return { at: 'ended' }
    if (query.isLoadingError && !query.isFetching)
      return { at: 'failed', error: query.error, retry: () => void query.refetch() }
    if (exit.isBusy) return { at: 'exiting' }
    const screen = isLoadedHere ? query.data : {}
    return accountView && screen ? { at: 'showing', accountView, screen } : { at: 'loading' }
  }
  return { accountView, content: describe(), library, exit }
}
