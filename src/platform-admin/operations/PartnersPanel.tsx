/*
 * Lists white-label workspaces with a search field and pages, and lets staff open a workspace's
 * owner. The address holds the search and offset that are in force, while `draft` holds what is
 * being typed. After a pause the draft is written to the address, which changes the query key and
 * loads the matching list. Pager, search and the step back from a page past the end all go through
 * `turnTo`, so address and draft are updated in one place.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Handshake } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useSearchParams } from 'react-router'
import type { PartnerWorkspace } from '@protocol/staffOperations'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { SearchField } from '@/components/ui/SearchField'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../client'
import type { StaffTabProps } from '../frame/tabs'
import { formatAdminNumber, platformStatusTone } from '../kit/formats'
import { AdminPanelHeader } from '../kit/headers'
import { AdminPager, TwoLines } from '../kit/lists'
import { pageOf } from '../kit/paging'
import { AdminEmptyState, QueryStatePanel } from '../kit/states'

const SEARCH_DELAY_MS = 300
/**
 * Used until an answer names its own `limit`; the request itself sends no page size.
 */
const USUAL_PAGE_SIZE = 50

const STATUS_LABELS = new Map<string, string>([
  ['active', text('Active')],
  ['trial', text('Trial')],
  ['past_due', text('Past due')],
  ['suspended', text('Suspended')],
  ['cancelled', text('Cancelled')],
])

/** Search and page stand in the address, so that a reload and the way back from an owner bring the same list. */
function usePartnersAddress() {
  const [address, setAddress] = useSearchParams()
  const search = address.get('platformPartnerSearch') ?? ''
  // Tolerates a hand-edited address: "abc" parses to NaN and becomes 0, and "-50" is raised to 0.
  const offset = Math.max(0, Number.parseInt(address.get('platformPartnerOffset') ?? '', 10) || 0)
  const [draft, setDraft] = useState(search)
  // A search from a link or the back button replaces what was typed.
  const [searches, setSearches] = useState({ seen: search, written: search })
  // Compares during render, so an outside change shows without a frame of old text. `written` is
  // the search that `turnTo` last sent. If "ab" was sent and "abc" typed before it arrives, the
  // address now matches `written` and the draft stays "abc"; a link to "xy" doesn't match and
  // replaces it. Updating `seen` ends the comparison, or the component would render forever.
  if (searches.seen !== search) {
    setSearches({ seen: search, written: search })
    if (searches.written !== search) setDraft(search)
  }

  // Copies the current parameters so that those of other features survive. An empty search or
  // offset 0 is removed from the address and reads back as the same default.
  function turnTo(to: number) {
    const next = new URLSearchParams(address)
    for (const [name, value] of Object.entries({ platformPartnerSearch: draft, platformPartnerOffset: to })) {
      if (value) next.set(name, String(value))
      else next.delete(name)
    }
    // Noted along with the navigation, so that the new address is recognized as our own and
    // doesn't overwrite the draft.
    setSearches({ seen: search, written: draft })
    // Replaces the history entry; otherwise the back button would step through each search and
    // page.
    setAddress(next, { replace: true })
  }

  // An effect event sees the latest draft and address when the timer fires, without being a
  // dependency that restarts it. A new search begins at offset 0.
  const commit = useEffectEvent(() => turnTo(0))
  // Each keystroke clears the timer before: "a" and then "ab" 200 ms later lead to one commit, 300
  // ms after the second. A draft equal to the address needs none.
  useEffect(() => {
    if (draft === search) return
    const timer = setTimeout(commit, SEARCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [draft, search])

  return { search, offset, draft, setDraft, turnTo }
}

const columnsOf = (
  t: Translate,
  viewOwner?: (userId: string) => void,
): DataTableColumn<PartnerWorkspace>[] => [
  {
    key: 'partner',
    label: t('Partner'),
    kind: 'primary',
    render: ({ name, email }) => <TwoLines isTitle first={name || t('Unnamed workspace')} second={email} />,
  },
  {
    key: 'status',
    label: t('Status'),
    // A status missing from the labels reads "Unknown". The color comes from a separate map, where
    // "trial" and "past_due" have no entry and so get the secondary variant.
    render: ({ status, enabled }) => (
      <TwoLines
        first={
          <Badge variant={platformStatusTone(status)}>{t(STATUS_LABELS.get(status) ?? 'Unknown')}</Badge>
        }
        second={enabled ? t('White-label enabled') : t('White-label disabled')}
      />
    ),
  },
  {
    key: 'domain',
    label: t('Domain'),
    // Without a domain the second line is dropped, as there is nothing to verify.
    render: ({ domain, domainVerified }) => (
      <TwoLines
        first={domain || t('Not configured')}
        second={domain && (domainVerified ? t('Verified') : t('Not verified'))}
      />
    ),
  },
  {
    key: 'memberships',
    label: t('Active memberships'),
    render: ({ memberships, pendingInvitations }) => (
      <TwoLines
        first={formatAdminNumber(memberships)}
        second={
          pendingInvitations === 1
            ? t('1 pending invitation')
            : t('{count} pending invitations', { count: formatAdminNumber(pendingInvitations) })
        }
      />
    ),
  },
  {
    key: 'owner',
    label: t('Owner'),
    kind: 'actions',
    // Without `viewOwner` the button stays in place but is disabled, which keeps the column steady
    // while rows are being replaced.
    render: ({ ownerId }) =>
      ownerId ? (
        <Button variant="outline" size="sm" disabled={!viewOwner} onClick={() => viewOwner?.(ownerId)}>
          {t('View owner')}
        </Button>
      ) : (
        <span className="whitespace-nowrap text-muted-foreground">{t('No linked owner')}</span>
      ),
  },
]

/** The white-label workspaces. */
export default function PartnersPanel({ onSelectUser }: Pick<StaffTabProps, 'onSelectUser'>) {
  const t = useTranslation()
  const { search, offset, draft, setDraft, turnTo } = usePartnersAddress()
  const query = useQuery({
    queryKey: ['platform-admin', 'partners', search, offset],
    queryFn: ({ signal }) => platformAdminApi.partners({ search, offset }, signal),
    placeholderData: keepPreviousData,
  })
  const { partners = [], total = 0, limit } = query.data ?? {}
  // With a total of 120, a limit of 50 and offset 100, this is page 3 of 3, showing 101 to 120.
  const page = pageOf({ offset, size: limit || USUAL_PAGE_SIZE, total })
  // True while the rows belong to another search or page than the one asked for; the owner buttons
  // are then off. `isBusy` adds refetches of the same list, which block just the pager and the
  // step back.
  const isPending = query.isPlaceholderData || draft !== search
  const isBusy = isPending || query.isFetching

  // Waits for a settled answer, because the total of placeholder rows belongs to another list.
  // With 40 matches left and offset 50, `offsetInList` is 0 and the panel goes there. An empty
  // list at offset 0 gives 0 as well, so it doesn't loop.
  const isPastEnd = query.isSuccess && !isBusy && page.offsetInList !== offset
  const stepBack = useEffectEvent(() => turnTo(page.offsetInList))
  useEffect(() => {
    if (isPastEnd) stepBack()
  }, [isPastEnd])

  // After a failed refresh the earlier rows stay under the message, but the pager hides itself.
  return (
    <>
      <AdminPanelHeader
        title={t('Partners')}
        subtitle={t('White-label workspaces, their owners, domains, and active memberships.')}
        query={query}
      />
      <SearchField
        label={t('Search partners')}
        placeholder={t('Search partner, owner email, or domain')}
        value={draft}
        onChange={setDraft}
      />
      <QueryStatePanel query={query}>
        <p className="text-sm text-muted-foreground">
          {total === 1
            ? t('1 matching partner')
            : t('{count} matching partners', { count: formatAdminNumber(total) })}
        </p>
        {partners.length > 0 ? (
          <DataTable
            label={t('Partners')}
            columns={columnsOf(t, isPending ? undefined : onSelectUser)}
            rows={partners}
            rowKey={({ id }) => id}
          />
        ) : (
          <AdminEmptyState
            icon={Handshake}
            label={draft ? t('No partners match this search.') : t('No white-label partners yet.')}
          />
        )}
        <AdminPager list={{ page, total, isStale: isBusy, turnTo, query }} />
      </QueryStatePanel>
    </>
  )
}
