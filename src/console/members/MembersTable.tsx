/*
 * Renders one page of members as a table with tick boxes, an expandable details row and a menu of
 * actions for each member. The ticks and the open row are local state, while changes to members go
 * through the actions passed in. What counts as selected is worked out anew at each render from
 * the ticks and the rows on the page, and the bulk buttons act on that result.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { isAgencyUser } from '@/lib/staffRoles'
import { PersonLine } from '../settings/PersonLine'
import { MemberDetailsPanel } from './MemberDetailsPanel'
import { activityAddressOf, formatMemberDate, memberInitials, messageAddressOf } from './memberList'
import type { ClientMember } from './membersApi'
import { MemberStatusBadge } from './MemberStatusBadge'
import type { MemberActions } from './useMembers'

/**
 * Which entries appear depends on the member's status, account and the user's portal. A flagged
 * member can be cleared or suspended, a suspended one just reactivated. A removed member gets no
 * flag entry but can still be suspended.
 */
function MemberActionsMenu({ member, actions }: { member: ClientMember; actions: MemberActions }) {
  const t = useTranslation()
  const navigate = useNavigate()
  const hasPortal = isAgencyUser(useAuth().user)
  const { changeStatus, forceLogout, sendResetLink } = actions
  // The promise of an action is dropped with void, since the menu has no use for its result.
  const item = (label: string, run: () => unknown, className?: string) => (
    <DropdownMenuItem className={className} onSelect={() => void run()}>
      {label}
    </DropdownMenuItem>
  )
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" size="sm">
          {t('Actions')}
          <ChevronDown aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {item(t('Send Password Reset Email'), () => sendResetLink.run(member))}
        {member.hasAccount && item(t('Force Logout'), () => forceLogout.run(member), 'text-warning')}
        {item(t('Send Message'), () => {
          // The router can open a portal path but not a mailto address, so the latter is handed to
          // the browser.
          const address = messageAddressOf(member, hasPortal)
          return hasPortal ? navigate(address) : window.location.assign(address)
        })}
        {hasPortal && item(t('View Activity'), () => navigate(activityAddressOf(member)))}
        <DropdownMenuSeparator />
        {['active', 'waiting', 'paused', 'disabled'].includes(member.status) &&
          item(t('Flag Member'), () => changeStatus.run(member, 'flag'), 'text-warning')}
        {member.status === 'flagged' &&
          item(t('Clear Flag'), () => changeStatus.run(member, 'unflag'), 'text-success')}
        {member.status === 'suspended'
          ? item(t('Reactivate Member'), () => changeStatus.run(member, 'reactivate'), 'text-success')
          : item(t('Suspend Member'), () => changeStatus.run(member, 'suspend'), 'text-destructive')}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

const showDate = (date: string) => (
  <span className="whitespace-nowrap text-muted-foreground">{formatMemberDate(date, getIntlLocale())}</span>
)

/** One page of members. Only rows that are in sight count as selected. */
export function MembersTable({
  members,
  actions,
}: {
  members: readonly ClientMember[]
  actions: MemberActions
}) {
  const t = useTranslation()
  // May hold ids that are no longer on the page, so read 'selected' instead when acting on
  // members.
  const [ticked, setTicked] = useState<readonly string[]>([])
  // Holds one id, so opening a row closes the one before it. The empty string means that none is
  // open.
  const [openId, setOpenId] = useState('')
  const ids = members.map(({ id }) => id)
  // Keeps the order of the rows. With a and b ticked and a page of b and c, just b is selected, so
  // a bulk change cannot reach the unseen a.
  const selected = ids.filter((id) => ticked.includes(id))
  // The length check matters on an empty page, where 0 === 0 would tick the header box.
  const isAllSelected = ids.length > 0 && selected.length === ids.length
  // The header box is half ticked when some but not all rows are selected, and a click then
  // selects the whole page. A second click clears it.
  const columns: DataTableColumn<ClientMember>[] = [
    {
      key: 'select',
      kind: 'select',
      label: t('Select'),
      header: (
        <div className="flex items-center gap-3">
          <Checkbox
            aria-label={t('Select all')}
            checked={isAllSelected || (selected.length > 0 && 'indeterminate')}
            onCheckedChange={() => setTicked(isAllSelected ? [] : ids)}
          />
          <span aria-hidden className="font-normal text-muted-foreground @min-[44rem]:hidden">
            {t('Select all')}
          </span>
        </div>
      ),
      // A change starts from 'selected' and not from 'ticked', which drops ids that are out of
      // sight. In the example of a and b ticked on a page of b and c, ticking c stores b and c.
      render: ({ id, name }) => (
        <Checkbox
          aria-label={t('Select {name}', { name })}
          className="block"
          checked={selected.includes(id)}
          onCheckedChange={(checked) =>
            setTicked(checked ? [...selected, id] : selected.filter((other) => other !== id))
          }
        />
      ),
    },
    {
      key: 'member',
      kind: 'primary',
      label: t('Member'),
      render: ({ id, name, email }) => (
        <button
          type="button"
          className="focus-ring w-full cursor-pointer rounded-lg"
          aria-expanded={id === openId}
          onClick={() => setOpenId(id === openId ? '' : id)}
        >
          <PersonLine name={name} detail={email} initials={memberInitials(name)} />
        </button>
      ),
    },
    { key: 'room', label: t('Room'), render: ({ room }) => room },
    { key: 'status', label: t('Status'), render: ({ status }) => <MemberStatusBadge status={status} /> },
    { key: 'joined', label: t('Added'), render: ({ createdAt }) => showDate(createdAt) },
    { key: 'invited', label: t('Invited'), render: ({ invitedAt }) => showDate(invitedAt) },
    {
      key: 'actions',
      kind: 'actions',
      label: t('Actions'),
      render: (member) => <MemberActionsMenu {...{ member, actions }} />,
    },
  ]
  // The ticks are cleared by the callback given to changeMany and not by the click itself, so the
  // selection is still there when the run starts. Both buttons share one busy flag and are
  // disabled together.
  const bulkButton = (change: 'flag' | 'suspend', label: string) => (
    <Button
      variant="outline"
      size="sm"
      disabled={actions.changeMany.isBusy}
      onClick={() => void actions.changeMany.run(selected, change, () => setTicked([]))}
    >
      {label}
    </Button>
  )
  // For a closed row detailsOf gives false, so the details panel, and with it its two queries,
  // starts when the row is opened. The bulk buttons appear once at least one visible row is
  // selected.
  return (
    <DataTable
      label={t('Members')}
      columns={columns}
      rows={members}
      rowKey={({ id }) => id}
      isRowSelected={({ id }) => selected.includes(id)}
      detailsOf={(member) => member.id === openId && <MemberDetailsPanel {...{ member, actions }} />}
      selection={
        selected.length > 0 && (
          <div className="flex items-center gap-2 text-sm">
            {t('{count} selected', { count: selected.length })}
            {bulkButton('flag', t('Flag'))}
            {bulkButton('suspend', t('Suspend'))}
          </div>
        )
      }
    />
  )
}
