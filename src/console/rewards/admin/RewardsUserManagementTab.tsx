/*
 * Lists users with their reward balances, searchable and in pages, and opens the adjustment dialog
 * for one of them. Users and balances come from two queries and are joined by user id at render.
 * Search and paging work in the browser on the loaded list. After an adjustment the balances are
 * fetched again, and both the cards and an open dialog draw from that result.
 */
import { Coins } from 'lucide-react'
import { useState } from 'react'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { OffsetPager } from '@/components/money/OffsetPager'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { SearchField } from '@/components/ui/SearchField'
import { useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { platformRoleLabel } from '@/platform-admin/kit/formats'
import { NoRows } from '../../referrals/controls'
import { accentOf } from '../activityLooks'
import { formatTokenAmount } from '../rewardAmounts'
import { EMPTY_REWARDS_BALANCE, type RewardsBalance } from '../rewardsRecords'
import { AdjustBalanceDialog } from './AdjustBalanceDialog'
import { adjustBalance, type RewardsUser, useAllBalances, useAllUsers } from './rewardsAdminApi'

/**
 * Counts users after the search, not before it.
 */
const PAGE_SIZE = 50

function UserCard({
  user,
  balance,
  onAdjust,
}: {
  user: RewardsUser
  balance: RewardsBalance
  /**
   * Left out for readers who may not write, and the card then has no button.
   */
  onAdjust?: () => void
}) {
  const t = useTranslation()
  const { host, invite, attend } = balance.lifetimeCounts
  const available = (
    <>
      <Coins aria-hidden className={`size-3.5 ${accentOf('bonus')}`} />
      {formatTokenAmount(balance.availableBalance)}
    </>
  )
  // The labels serve as React keys below, so no two may be the same.
  const figures = [
    [t('Balance'), available],
    [t('Hosted'), host],
    [t('Invites'), invite],
    [t('Attended{#figure}'), attend],
  ] as const
  // Array.from splits the label by code points, so an initial outside the basic range, such as an
  // emoji, isn't cut in half as label[0] would do. An empty label leaves the circle blank.
  return (
    <li className="grid items-center gap-x-6 gap-y-3 rounded-xl border bg-card px-4 py-3 text-sm lg:grid-cols-[1fr_22rem_auto]">
      <div className="flex min-w-0 items-center gap-3">
        <span
          aria-hidden
          className="grid size-9 shrink-0 place-items-center rounded-full bg-brand-gradient font-semibold text-white uppercase"
        >
          {Array.from(user.label)[0]}
        </span>
        <div className="min-w-0">
          <p className="flex items-center gap-2">
            <span className="truncate font-medium">{user.label}</span>
            <Badge variant="outline">{t(platformRoleLabel(user.role))}</Badge>
          </p>
          <p className="truncate text-xs text-muted-foreground">{user.email}</p>
        </div>
      </div>
      <dl className="grid grid-cols-[1.5fr_1fr_1fr_1fr] gap-2">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="text-xs text-muted-foreground">{label}</dt>
            <dd className="flex items-center gap-1.5 font-semibold tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {onAdjust && (
        <Button variant="outline" size="sm" onClick={onAdjust}>
          {t('Adjust Digital Rewards')}
        </Button>
      )}
    </li>
  )
}

/** Every user with their balance, which writers can adjust. */
export function RewardsUserManagementTab({ readOnly }: { readOnly: boolean }) {
  const t = useTranslation()
  const [users, balances] = [useAllUsers(), useAllBalances()]
  // Search and offset share one state because a new search has to go back to the first page.
  // Someone at offset 100 whose search finds 3 users would otherwise face an empty page.
  const [{ search, offset }, setView] = useState({ search: '', offset: 0 })
  // Holds the user whose dialog is open, or null for none. The balance isn't stored with it but
  // looked up at each render, so a reload reaches the open dialog.
  const [adjusted, setAdjusted] = useState<RewardsUser | null>(null)
  // Kept here, so that a dialog that is opened again after a lost answer repeats the same request.
  const sendOnce = useSendOnce('adjustment', adjustBalance, balances.refetch)
  // Both lists are needed before anything is drawn, or users would appear with empty balances that
  // aren't theirs. The notice follows the users first, and the balances once the users are there.
  if (!users.data || !balances.data)
    return (
      <QueryStatusNotice
        query={users.data ? balances : users}
        loading={t('Loading...')}
        error={t('Couldn’t load users and their balances.')}
      />
    )
  // A user without an entry counts as having an empty balance.
  const balanceOf = ({ id }: RewardsUser) => balances.data.get(id) ?? EMPTY_REWARDS_BALANCE
  // The list may have been open for hours, and the dialog names the balance.
  const openDialog = (user: RewardsUser) => {
    // The dialog opens at once with the balance known so far, and the figure changes when the
    // reload arrives.
    setAdjusted(user)
    void balances.refetch()
  }
  // The whole list is searched before the page is cut. With 120 matches and an offset of 50, the
  // rows are 51 to 100 and a next page is offered, as 120 is more than 100. At offset 100 the last
  // 20 are shown and none is offered.
  const found = users.data.filter(({ label, email }) => matchesSearch(search, label, email))
  // The send handed to the dialog settles only after the balances have been read again, so the
  // dialog stays busy until then and the list behind it is up to date when it closes.
  return (
    <div className="flex flex-col gap-3">
      <SearchField
        className="sm:max-w-sm"
        placeholder={t('Search users...')}
        value={search}
        onChange={(typed) => setView({ search: typed, offset: 0 })}
      />
      {found.length === 0 && <NoRows>{t('No users found')}</NoRows>}
      <ul className="flex flex-col gap-2">
        {found.slice(offset, offset + PAGE_SIZE).map((user) => (
          <UserCard
            key={user.id}
            user={user}
            balance={balanceOf(user)}
            onAdjust={readOnly ? undefined : () => openDialog(user)}
          />
        ))}
      </ul>
      <OffsetPager
        offset={offset}
        pageSize={PAGE_SIZE}
        hasMore={found.length > offset + PAGE_SIZE}
        onPage={(next) => setView({ search, offset: next })}
      />
      {adjusted && (
        <AdjustBalanceDialog
          user={adjusted}
          available={balanceOf(adjusted).availableBalance}
          send={(adjustment) => sendOnce(adjustment).then(() => balances.refetch())}
          onClose={() => setAdjusted(null)}
        />
      )}
    </div>
  )
}
