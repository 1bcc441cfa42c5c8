import { useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { importSpare } from '@/lib/lazy/loadFailure'
import type { ConsoleNavItem } from './navItems'
import { useConsoleAddress } from './useConsoleAddress'

/** Opens an item of the navigation, from the sidebar or the command palette. */
export function useOpenNavItem(): (item: ConsoleNavItem, alertCount?: number) => void {
  const cache = useQueryClient()
  const navigate = useNavigate()
  const { setConsoleTab } = useConsoleAddress()

  /** Loads the agency's records while its page's script is loading. */
  async function warmAgency() {
    const { agencyApi } = await importSpare(() => import('@/lib/api/resources/agencyApi'))
    void cache.prefetchQuery({ queryKey: ['agency', 'me'], queryFn: () => agencyApi.getMe(), retry: false })
    void cache.prefetchQuery({
      queryKey: ['agency', 'overview'],
      queryFn: () => agencyApi.getAgencyOverview(),
      retry: false,
    })
  }

  return ({ id, route }, alertCount = 0) => {
    if (id === 'agency') warmAgency().catch(() => {})
    if (route) void navigate(route)
    else setConsoleTab(alertCount > 0 ? 'platform-alerts' : id)
  }
}
