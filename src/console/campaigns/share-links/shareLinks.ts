import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { apiClient } from '@/lib/api/apiClient'
import { text } from '@/lib/language/text'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { campaignPath } from '@/public/model/landing/attributionSettings'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'

/** A team member's own address of a campaign's page. */
export interface ShareLink {
  id: string
  event_id: string
  token: string
  /** Clicks and credits name this, or `id`. */
  link_id?: string
  holder_name?: string
  holder_email: string
  holder_type: 'tier1' | 'tier2'
  parent_token?: string
  track?: string
  status: string
  expires_at?: string
}

/** What a campaign's links brought is read again every five minutes. */
export const REPORT_QUERY_RULES = { ...CONSOLE_QUERY_RULES, staleTime: 0, refetchInterval: 300_000 }

export const holderOf = (link: ShareLink): string => link.holder_name || link.holder_email

/**
 * The first-tier links, and those of the second tier whose first-tier link was removed: they go on
 * counting, and nobody finds them under a member any more.
 */
export function topLinksOf<Link extends ShareLink>(links: readonly Link[]): Link[] {
  const tokens = new Set(links.map(({ token }) => token))
  return links.filter(
    ({ holder_type, parent_token = '' }) => holder_type === 'tier1' || !tokens.has(parent_token),
  )
}

/** The address that credits a link's holder. */
export const buildShareLinkUrl = ({ event_id, token, parent_token }: ShareLink): string =>
  toPublicAppUrl(campaignPath(event_id, { token, parentToken: parent_token }))

/** A campaign's active links of both tiers. */
export const useShareLinks = (eventId: string) =>
  useQuery({
    ...REPORT_QUERY_RULES,
    queryKey: ['eventLinks', eventId],
    queryFn: () => apiClient.entities.EventShareLink.filter<ShareLink>({ event_id: eventId }),
    select: (links) => links.filter(({ status }) => status === 'active'),
  })

type LinkAction = 'create' | 'remove' | 'resend_notification' | 'copy_from_event' | 'bulk_create'

/** Asks the API to do something with a campaign's links, then reads them again. */
export function useLinkManager(eventId: string) {
  const cache = useQueryClient()
  const readAgain = () => cache.invalidateQueries({ queryKey: ['eventLinks', eventId] })
  const sendOnce = useSendOnce(
    'share-links',
    (request: object, { 'Idempotency-Key': requestKey }) =>
      apiClient.functions.invoke<AnyRecord>('eventShareLinkManager', { ...request, requestKey }),
    readAgain,
  )
  return async (action: LinkAction, fields: object): Promise<AnyRecord> => {
    const answer = await sendOnce({ action, event_id: eventId, ...fields })
    await readAgain()
    return recordOf(answer.data)
  }
}

/** The members in the rows of a CSV file; rows without an address are dropped. */
export function readMemberRows([header = [], ...rows]: readonly string[][]) {
  const names = header.map((name) => name.toLowerCase())
  if (!names.includes('email')) throw new Error(text('CSV must have an "email" column'))
  const cellOf = (row: string[], name: string) => row[names.indexOf(name)] ?? ''
  return rows
    .map((row) => ({
      email: cellOf(row, 'email'),
      first_name: cellOf(row, 'first_name'),
      last_name: cellOf(row, 'last_name'),
    }))
    .filter(({ email }) => email)
}
