/*
 * Draws the participants of a run with a search field and two filters, and offers to block,
 * unblock, message or give a role to a person. Search and filters live in local state and narrow
 * the given list on each render; the narrowed rows are then split by status into headed sections.
 * Changes go to the room through `bidding.ask`, and nothing here edits the list itself: a new
 * state shows once the parent passes new participants.
 */
import { useEffect, useState } from 'react'
import type { AuctionParticipant, BidderTerms } from '@protocol/room/auctions'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { SearchField } from '@/components/ui/SearchField'
import { text, useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { AUCTION_ROLES } from '../../../records/auction/bidding'
import type { AuctionBidding } from '../AuctionBidding'
import { AssignRoleDialog } from './AssignRoleDialog'
import { AuctionParticipantRow } from './AuctionParticipantRow'

/**
 * The id 'all' switches a filter off, so no real role may carry it.
 */
const ROLE_CHOICES = [{ id: 'all', name: text('All Roles') }, ...AUCTION_ROLES]
const STATUS_CHOICES = [
  { id: 'all', name: text('All Status') },
  { id: 'active', name: text('Active') },
  { id: 'blocked', name: text('Blocked') },
]
/**
 * The order here is the order of the sections on screen. Only rows whose status is named here are
 * drawn, so a new status needs an entry of its own.
 */
const GROUPS = [
  { status: 'active', heading: text('Active ({count})') },
  { status: 'blocked', heading: text('Blocked ({count})') },
]

interface FilterProps {
  label: string
  choices: readonly { id: string; name: string }[]
  value: string
  onChange: (value: string) => void
}

function Filter({ label, choices, value, onChange }: FilterProps) {
  const t = useTranslation()
  return (
    <ChoiceSelect
      aria-label={label}
      value={value}
      choices={choices.map(({ id, name }) => [id, t(name)])}
      onChange={onChange}
    />
  )
}

interface PanelProps {
  bidding: AuctionBidding
  participants: readonly AuctionParticipant[]
  ownId: string
  onSendMessage?: (person: { id: string; name: string }) => void
}

/** The bidders of a run and the others in the room, for those who run it. */
export function AuctionParticipantsPanel({ bidding, participants, ownId, onSendMessage }: PanelProps) {
  const t = useTranslation()
  const [search, setSearch] = useState('')
  const [role, setRole] = useState('all')
  const [status, setStatus] = useState('all')
  // The row whose role is being chosen, as it was at the click; null keeps the dialog unmounted.
  const [assigning, setAssigning] = useState<AuctionParticipant | null>(null)
  // The list may be old: the room sends it after a bid, not when people come and go.
  useEffect(() => void bidding.refresh(), [bidding])
  // Sends only the terms that change: blocking passes a status and no role. A refused request
  // becomes a throw, so that `useAction` sees it as a failure.
  const change = useAction(async ({ user_id: userId }: AuctionParticipant, terms: Partial<BidderTerms>) => {
    const { ok } = await bidding.ask('auction:set-bidder', { userId, terms })
    if (!ok) throw new Error(text('The bidder could not be changed. Please try again.'))
  })

  // A filter lets a row pass if its choice is 'all' or equals the row's own value. With status
  // 'blocked', an active row gives ['all', 'active'], which lacks 'blocked', so it drops out.
  const rows = participants
    .filter((row) => matchesSearch(search, row.user_name, row.user_email))
    .filter((row) => ['all', row.role_id].includes(role) && ['all', row.status].includes(status))
  // There is no handler without a callback, for one's own row, or for a person without a
  // `participantId`. The message goes to that id, while the check for oneself compares user ids.
  const messageTo = ({ participantId: id, user_id, user_name: name }: AuctionParticipant) =>
    onSendMessage && id && user_id !== ownId ? () => onSendMessage({ id, name }) : undefined
  return (
    <div className="flex min-h-0 flex-col gap-3 overflow-y-auto p-4">
      <h3 className="flex items-center gap-2 text-sm font-semibold">
        {t('Participants')}
        <Badge variant="secondary">{participants.length}</Badge>
      </h3>
      <div className="grid grid-cols-2 gap-2">
        <SearchField
          className="col-span-2"
          placeholder={t('Search participants...')}
          value={search}
          onChange={setSearch}
        />
        <Filter label={t('Role')} choices={ROLE_CHOICES} value={role} onChange={setRole} />
        <Filter label={t('Status')} choices={STATUS_CHOICES} value={status} onChange={setStatus} />
      </div>
      {GROUPS.map((group) => {
        // The counts in the headings follow the search and filters, while the badge at the top
        // counts all participants.
        const members = rows.filter((row) => row.status === group.status)
        if (members.length === 0) return null
        return (
          <section key={group.status}>
            <h4 className="mb-1 text-xs font-medium text-muted-foreground">
              {t(group.heading, { count: members.length })}
            </h4>
            <ul className="-mx-2 flex flex-col gap-1">
              {members.map((row) => (
                <AuctionParticipantRow
                  key={row.user_id}
                  participant={row}
                  onAssignRole={() => setAssigning(row)}
                  onMessage={messageTo(row)}
                  onBlock={() => void change.run(row, { status: 'blocked' })}
                  onUnblock={() => void change.run(row, { status: 'active' })}
                />
              ))}
            </ul>
          </section>
        )
      })}
      {rows.length === 0 && (
        <p className="py-8 text-center text-sm text-muted-foreground">{t('No participants found')}</p>
      )}
      {assigning && (
        <AssignRoleDialog
          participant={assigning}
          onChoose={(terms) => void change.run(assigning, terms)}
          onClose={() => setAssigning(null)}
        />
      )}
    </div>
  )
}
