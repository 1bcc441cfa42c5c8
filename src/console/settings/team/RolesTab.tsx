/*
 * Draws a read-only page about team roles: fixed cards that explain them, followed by any custom
 * roles that were saved earlier. The cards come from constants and show at once, while the saved
 * roles arrive through a query with its own loading, failure and retry parts. Ownership changes
 * just the wording and a hint, and the header button hands control back to the parent through
 * `onManageMembers`.
 */
import { Archive, Shield } from 'lucide-react'
import { textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { text } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { useTeamRoles } from '../../data/team'
import { SettingsCard } from '../SettingsCard'
import { CLINIC_EXPLANATION, ROLE_EXPLANATIONS, ROLE_LABELS } from './teamMember'

/**
 * Owner has its own texts because `ROLE_LABELS` holds just the roles that can be given. The texts
 * go through `t` at render, since the hook is not available out here, and `as const` types each
 * entry as a pair.
 */
const TEAM_ROLE_CARDS = [
  [text('Owner'), text('Manage every room, the team, and the workspace itself.')],
  [ROLE_LABELS.admin, ROLE_EXPLANATIONS.admin],
  [ROLE_LABELS.cohost, ROLE_EXPLANATIONS.cohost],
] as const

/** Explains the roles of a team. */
export function RolesTab({ onManageMembers }: { onManageMembers: () => void }) {
  const t = useRoomTranslation()
  const { isOwner, isClinic } = useConsoleAccess()
  // Without data `roles` is an empty list, so the card of saved roles stays hidden. Each entry
  // joins its name and description and drops an empty part: a name without a description shows no
  // dash.
  const { data: roles = [], isPending, isError, isFetching, refetch } = useTeamRoles()
  return (
    <>
      <PageHeader
        icon={Shield}
        title={t('Roles & Permissions')}
        subtitle={t('Understand the roles that control workspace access')}
        actions={<Button onClick={onManageMembers}>{isOwner ? t('Manage members') : t('Members')}</Button>}
      />
      {isOwner && (
        <p className="text-sm text-muted-foreground">
          {t('In Members, choose which rooms to share and assign either Admin or Co-host.')}
        </p>
      )}
      <div className="grid gap-3 md:grid-cols-3">
        {TEAM_ROLE_CARDS.map(([name, description]) => (
          <SettingsCard key={name} icon={Shield} title={t(name)} description={t(description)} />
        ))}
      </div>
      {isClinic && <p className="text-sm text-muted-foreground">{t(CLINIC_EXPLANATION)}</p>}
      {isPending && (
        <p role="status" className="text-sm text-muted-foreground">
          {t('Loading saved role definitions...')}
        </p>
      )}
      {isError && (
        <ReadFailure
          message={t('Could not load saved role definitions.')}
          onRetry={refetch}
          isRetrying={isFetching}
          retryLabel={t('Retry')}
        />
      )}
      {roles.length > 0 && (
        <SettingsCard
          icon={Archive}
          title={t('Previously saved custom roles')}
          description={t(
            'These saved definitions are retained for reference. They do not grant access and cannot be assigned to team members.',
          )}
        >
          <ul className="list-disc pl-5 text-sm">
            {roles.map(({ id, _id, name, description }) => (
              <li key={textOf(id ?? _id)}>{[name, description].map(textOf).filter(Boolean).join(' — ')}</li>
            ))}
          </ul>
        </SettingsCard>
      )}
    </>
  )
}
