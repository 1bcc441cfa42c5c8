/*
 * Lists who helps to run one room in three groups: the room's own co-hosts, colleagues who have
 * the role through their team, and addresses that are still invited. One query supplies all three.
 * Removing and cancelling ask for confirmation, then call the room's operations, which have the
 * query read again; no list is edited locally. Inviting runs through a dialog that is mounted only
 * while it is open.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Trash2, UserPlus, Users, X } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { confirmDialog, type ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { PersonLine } from '../../settings/PersonLine'
import { SettingsCard } from '../../settings/SettingsCard'
import { COHOST_QUERIES, cohostOperations } from './cohostApi'
import { CohostInviteDialog } from './CohostInviteDialog'

const REMOVE_QUESTION = {
  title: text('Are you sure you want to remove this co-host?'),
  description: text('This person will no longer have co-host permissions for this room.'),
  confirmLabel: text('Remove co-host'),
  cancelLabel: text('Keep co-host'),
}

const CANCEL_QUESTION = {
  title: text('Cancel this co-host invite?'),
  description: text("They won't become a co-host when they open this room. You can invite them again later."),
  confirmLabel: text('Cancel invite'),
  cancelLabel: text('Keep invite'),
}

/**
 * Adds the look that both questions share. The fixed fields come after the spread, so a question
 * can't override them.
 */
const ask = (question: ConfirmDialogConfig) =>
  confirmDialog({ ...question, badge: text('Room access'), tone: 'danger', icon: 'shield' })

/**
 * On narrow screens the first child, the person, takes a full line, and the badges and buttons
 * wrap below it. From the sm width on it starts at 14rem and grows, which leaves room for the
 * others beside it.
 */
const ROW =
  'flex flex-wrap items-center justify-end gap-2 p-3 *:first:flex-1 *:first:basis-full sm:*:first:basis-56'

/** Who helps to run one room, and who is invited to. */
export function CohostManagementCard({ meetingId }: { meetingId: string }) {
  const t = useTranslation()
  // Bound to this room and the shared query cache. It is rebuilt on each render, so the operations
  // always belong to the current meetingId.
  const operations = cohostOperations(useQueryClient(), meetingId)
  const { data, error, isPending, refetch } = useQuery(COHOST_QUERIES.coHostsOf(meetingId))
  const [isInviting, setIsInviting] = useState(false)
  // The question is awaited first; if it is declined, the && stops before any request is made. The
  // id is the one that remove sends as targetUserId.
  const remove = useAction(async (id: string) => (await ask(REMOVE_QUESTION)) && operations.remove(id), {
    failed: t('Failed to remove co-host.'),
  })
  // Same order as remove, but here the address identifies the entry: it is the subject of the
  // question and the key of the request.
  const cancel = useAction(
    async (email: string) =>
      (await ask({ ...CANCEL_QUESTION, subject: email })) && operations.cancelInvite(email),
    {
      failed: t("Couldn't cancel the invite. Please try again."),
    },
  )
  // Without an answer all three lists are empty. The empty state below therefore tests data first,
  // or it would show during loading and next to a failure.
  const { coHosts = [], colleagues = [], pendingInvites = [] } = data ?? {}
  // Serves the card's header and, with the outline variant, the empty state; both buttons open the
  // same dialog.
  const inviteButton = (label: string, variant?: 'outline') => (
    <Button variant={variant} onClick={() => setIsInviting(true)}>
      <UserPlus aria-hidden />
      {label}
    </Button>
  )
  // Colleagues get a link to the team page where the others have a button, since none of the
  // operations here changes a role held through the team. A co-host without a name is shown by
  // email, and without either by the plain word for the role. Mounting the dialog on each opening
  // also makes it start with an empty field.
  return (
    <SettingsCard icon={Users} title={t('Co-Host Management')} action={inviteButton(t('Invite Co-Host'))}>
      {error && (
        <ReadFailure message={describeFailure(t, error, t('Failed to load co-hosts.'))} onRetry={refetch} />
      )}
      {isPending && <LoaderScene variant="panel" label={t('Loading co-hosts...')} />}
      {data && coHosts.length + colleagues.length + pendingInvites.length === 0 && (
        <EmptyState
          icon={Users}
          title={t('No Co-Hosts Yet')}
          message={t('Invite co-hosts to attach them to this room.')}
        >
          {inviteButton(t('Invite Your First Co-Host'), 'outline')}
        </EmptyState>
      )}
      <ul className="divide-y rounded-lg border empty:hidden">
        {coHosts.map(({ id, name, email }) => (
          <li key={id} className={ROW}>
            <PersonLine name={name || email || t('Co-Host')} detail={email || t('No email available')} />
            <Badge variant="success">{t('Active')}</Badge>
            <Badge variant="secondary">{t('Co-Host')}</Badge>
            <Button
              variant="ghost"
              size="icon"
              title={t('Remove Co-Host')}
              aria-label={t('Remove co-host {name}', { name: name || email })}
              onClick={() => void remove.run(id)}
            >
              <Trash2 aria-hidden />
            </Button>
          </li>
        ))}
        {colleagues.map(({ name, email, isPending }) => (
          <li key={email} className={ROW}>
            <PersonLine
              name={name || email}
              detail={isPending ? t('Invited into your team as co-host.') : t('Co-host in your team.')}
            />
            {isPending ? (
              <Badge variant="warning">{t('Invite pending')}</Badge>
            ) : (
              <Badge variant="success">{t('Active')}</Badge>
            )}
            <Button asChild variant="ghost" size="sm">
              <Link to={createPageUrl('Dashboard?tab=team')}>{t('Team & Users')}</Link>
            </Button>
          </li>
        ))}
        {pendingInvites.map((email) => (
          <li key={email} className={ROW}>
            <PersonLine
              name={email}
              detail={t('Invited by email. They become a co-host when they first open this room signed in.')}
            />
            <Badge variant="warning">{t('Invite pending')}</Badge>
            <Button
              variant="ghost"
              size="icon"
              title={t('Cancel invite')}
              aria-label={t('Cancel the co-host invite for {email}', { email })}
              onClick={() => void cancel.run(email)}
            >
              <X aria-hidden />
            </Button>
          </li>
        ))}
      </ul>
      {isInviting && <CohostInviteDialog onInvite={operations.invite} onClose={() => setIsInviting(false)} />}
    </SettingsCard>
  )
}
