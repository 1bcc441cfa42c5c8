import { useLocation, useNavigate, useSearchParams } from 'react-router'
import { recordOf } from '@protocol/fields'
import { DASHBOARD_TAB, PLATFORM_ADMIN_TABS } from './tabs'

/** Values of the workspace console's `tab` that lead straight to a tab of the staff console. */
const TAB_OF_ALIAS = new Map([
  ['platform-alerts', 'alerts'],
  ['audit-log', 'audit'],
])

/** The address's query after a switch to a tab, or to a user's detail. */
export function queryAfterSwitch(current: URLSearchParams, from: string, to: string, userId?: string) {
  const query = new URLSearchParams(current)
  const isOpenedFromPartners = userId !== undefined && from === 'partners'
  query.set('tab', 'system')
  query.set('platformTab', to)
  query.delete('platformUser')
  query.delete('platformFrom')
  if (userId !== undefined) query.set('platformUser', userId)
  if (isOpenedFromPartners) query.set('platformFrom', 'partners')
  const keepsPartnerList = to === 'partners' || isOpenedFromPartners
  if (!keepsPartnerList) {
    query.delete('platformPartnerSearch')
    query.delete('platformPartnerOffset')
  }
  return query
}

/**
 * The tab and the user that the staff console shows. They are part of the address, so that links,
 * reloads and the back button work.
 */
export function useStaffAddress() {
  const [query] = useSearchParams()
  const { state } = useLocation()
  const navigate = useNavigate()
  const requested = TAB_OF_ALIAS.get(query.get('tab') ?? '') ?? query.get('platformTab')
  const tab = PLATFORM_ADMIN_TABS.find(({ id }) => id === requested) ?? DASHBOARD_TAB
  const backTab = query.get('platformFrom') === 'partners' ? 'partners' : 'users'

  function switchTo(to: string, { userId, replace = false }: { userId?: string; replace?: boolean } = {}) {
    const search = `?${queryAfterSwitch(query, tab.id, to, userId)}`
    void navigate(
      { search },
      { replace, state: userId === undefined ? null : { platformDetailFrom: tab.id } },
    )
  }

  /** From a user's detail to the list that it was opened from. */
  function goBack() {
    const from = recordOf(state).platformDetailFrom
    if (from === 'partners' || from === 'users') void navigate(-1)
    else switchTo(backTab, { replace: true })
  }

  return { query, tab, userId: query.get('platformUser') ?? '', backTab, switchTo, goBack }
}
