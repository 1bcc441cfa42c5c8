import { useQuery, useQueryClient } from '@tanstack/react-query'
import type {
  AgencyActivity,
  AgencyCommunications,
  AgencyMembers,
  AgencyPortalOverview,
  AgencySupport,
  AgencyUsageReport,
} from '@protocol/partners/agency'
import { agencyApi } from '@/lib/api/resources/agencyApi'

interface Answers {
  me: AgencyPortalOverview
  overview: AgencyPortalOverview
  members: AgencyMembers
  communications: AgencyCommunications
  usage: AgencyUsageReport
  support: AgencySupport
  'activity-log': AgencyActivity
}

const READERS: Record<keyof Answers, <Answer>() => Promise<Answer>> = {
  me: agencyApi.getMe,
  overview: agencyApi.getAgencyOverview,
  members: agencyApi.getMembers,
  communications: agencyApi.getCommunications,
  usage: agencyApi.getUsage,
  support: agencyApi.getSupport,
  'activity-log': agencyApi.getActivityLog,
}

/** One of the portal's answers, asked for while a page that shows it is open. */
export const useAgencyQuery = <Name extends keyof Answers>(name: Name) =>
  useQuery({ queryKey: ['agency', name], queryFn: () => READERS[name]<Answers[Name]>(), retry: false })

/** How a change on one tab reaches the others. */
export function useAgencyCache() {
  const cache = useQueryClient()
  return {
    set<Name extends keyof Answers>(name: Name, answer: Answers[Name]) {
      // An answer that is still on its way was read before this change.
      void cache.cancelQueries({ queryKey: ['agency', name] })
      cache.setQueryData(['agency', name], answer)
    },
    refresh: (...names: (keyof Answers)[]) =>
      Promise.all(names.map((name) => cache.invalidateQueries({ queryKey: ['agency', name] }))),
  }
}

/** Saves the named settings; the answer is the new overview. */
export function useSaveSettings() {
  const cache = useAgencyCache()
  return async (settings: object) => {
    cache.set('overview', await agencyApi.updateSettings<AgencyPortalOverview>(settings))
    void cache.refresh('me', 'activity-log')
  }
}
