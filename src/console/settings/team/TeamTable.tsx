/*
 * Lays out team members as a table with their rooms, role, status and dates, and adds a menu of
 * actions for those who may change them. The two optional props carry the permissions: without
 * `actions` the controls are absent, and without `onEdit` the edit item is there but disabled.
 * Cells hold no state of their own and call straight into `actions`, whose `busyId` locks the
 * controls of the member being worked on. Labels are kept as constants and translated at render.
 */
import { Ellipsis, Shield } from 'lucide-react'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { text, useTranslation } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { formatDay } from '@/lib/time/formats'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { PersonLine } from '../PersonLine'
import { hasJoined, isInvitation, ROLE_LABELS, type TeamMember } from './teamMember'
import type { TeamActions } from './useTeamActions'

/**
 * Needs an entry for each status that `readTeamMember` can return, since the status cell looks it
 * up without a fallback.
 */
const STATUS_LOOKS = {
  active: { label: text('Active'), variant: 'success' },
  pending: { label: text('Pending'), variant: 'warning' },
  expired: { label: text('Expired'), variant: 'outline' },
  suspended: { label: text('Suspended'), variant: 'destructive' },
  removed: { label: text('Removed'), variant: 'outline' },
  cancelled: { label: text('Cancelled'), variant: 'outline' },
} as const

/**
 * The keys are the values of `clinicRole` and are also what the select passes to `setClinicRole`,
 * so they must match those in `readTeamMember`.
 */
const CLINIC_ROLES = { none: text('No clinic role'), clinician: text('Clinician'), sales: text('Sales') }

interface RowProps {
  member: TeamMember
  /** Missing for those who may only look. */
  actions?: TeamActions
  /** Missing while the rooms are not known. */
  onEdit?: (member: TeamMember) => void
}

/**
 * The clinic role appears in clinics alone: as a select when `actions` is given, otherwise as
 * plain text. The text is left out for "none", while the select offers it so that a clinic role
 * can be taken away.
 */
function RoleCell({ member, actions }: RowProps) {
  const t = useTranslation()
  const { isClinic } = useConsoleAccess()
  return (
    <div className="flex flex-col items-start gap-1.5">
      <Badge variant="secondary">
        <Shield aria-hidden className="size-3" />
        {t(ROLE_LABELS[member.role])}
      </Badge>
      {isClinic && actions && (
        <ChoiceSelect
          aria-label={t('Clinic role')}
          className="h-8 w-36 text-xs"
          disabled={actions.busyId === member.id}
          value={member.clinicRole}
          choices={Object.entries(CLINIC_ROLES).map(([role, label]) => [role, t(label)] as const)}
          onChange={(role) => void actions.setClinicRole(member, role)}
        />
      )}
      {isClinic && !actions && member.clinicRole !== 'none' && (
        <span className="text-xs text-muted-foreground uppercase">{t(CLINIC_ROLES[member.clinicRole])}</span>
      )}
    </div>
  )
}

/**
 * Resending is offered for pending and expired invitations. The last item calls the same `remove`
 * for everybody and changes just its label, so a suspended member reads "Remove" and an expired
 * invitation "Revoke Invite".
 */
function ActionsMenu({ member, actions, onEdit }: RowProps & { actions: TeamActions }) {
  const t = useTranslation()
  // Compares ids, so work on one member leaves the other rows usable. It disables resending and
  // removal here, while editing depends on `onEdit` alone.
  const isBusy = actions.busyId === member.id
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="outline"
          size="icon"
          aria-label={t('Open actions for {value}', { value: member.displayName })}
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem disabled={!onEdit} onSelect={() => onEdit?.(member)}>
          {t('Edit')}
        </DropdownMenuItem>
        {isInvitation(member) && (
          <DropdownMenuItem disabled={isBusy} onSelect={() => void actions.resend(member)}>
            {t('Resend Invite')}
          </DropdownMenuItem>
        )}
        <DropdownMenuSeparator />
        <DropdownMenuItem
          variant="destructive"
          disabled={isBusy}
          onSelect={() => void actions.remove(member)}
        >
          {hasJoined(member) ? t('Remove') : t('Revoke Invite')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * A date that `formatDay` turns into an empty text, such as that of someone with no recorded
 * login, shows as a dash.
 */
const showDate = (date: string) => (
  <span className="whitespace-nowrap text-muted-foreground">{formatDay(date) || '–'}</span>
)

export function TeamTable({
  members,
  actions,
  onEdit,
}: Omit<RowProps, 'member'> & { members: readonly TeamMember[] }) {
  const t = useRoomTranslation()
  const columns: DataTableColumn<TeamMember>[] = [
    {
      key: 'user',
      label: t('User'),
      kind: 'primary',
      // `displayName` already falls back to the email, so a person without a name still has a main
      // line.
      render: ({ displayName, email, avatarUrl }) => (
        <PersonLine name={displayName} detail={email} photo={avatarUrl} />
      ),
    },
    {
      key: 'room',
      label: t('Room'),
      // `allRooms` comes first, so any room names in the record are ignored for such a member.
      // Otherwise the names are shown, or a dash when there are none.
      render: ({ allRooms, roomNames }) => (
        <span className="line-clamp-2 max-w-56">
          {allRooms ? t('All workspace rooms') : roomNames || '–'}
        </span>
      ),
    },
    { key: 'role', label: t('Role'), render: (member) => <RoleCell {...{ member, actions }} /> },
    {
      key: 'status',
      label: t('Status'),
      render: ({ status }) => (
        <Badge variant={STATUS_LOOKS[status].variant}>
          <span aria-hidden className="size-1.5 rounded-full bg-current" />
          {t(STATUS_LOOKS[status].label)}
        </Badge>
      ),
    },
    { key: 'added', label: t('Date Added'), render: ({ addedAt }) => showDate(addedAt) },
    { key: 'login', label: t('Last Login'), render: ({ lastLoginAt }) => showDate(lastLoginAt) },
  ]
  // The column is added rather than left blank, so people who may only look see no empty "Actions"
  // column.
  if (actions)
    columns.push({
      key: 'actions',
      label: t('Actions'),
      kind: 'actions',
      // Removed and cancelled entries fit neither test and get no menu; the resulting `false`
      // renders nothing.
      render: (member) =>
        (isInvitation(member) || hasJoined(member)) && <ActionsMenu {...{ member, actions, onEdit }} />,
    })
  return <DataTable label={t('Members')} columns={columns} rows={members} rowKey={({ id }) => id} />
}
