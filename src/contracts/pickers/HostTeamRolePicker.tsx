/*
 * Shows a select for each team role and reports the whole map of assignments after a change. The
 * map holds differences from the template: a missing role keeps the template's member, null leaves
 * the role out, and an id names the signer. assigneeOf merges the map with the template, and its
 * result drives the selected option, the warning about a missing member and the check that nobody
 * is picked twice.
 */
import { useTranslation } from '@/lib/language/translate'
import { NativeSelectField } from '../controls/labeledFields'
import { type AssignableRole, assigneeOf, type TeamAssignments } from './teamAssignments'
import { describeMissingMember, memberLabel, useTeamMembers } from './useTeamMembers'

/**
 * Stands for null in the select, whose option values are strings.
 */
const NONE = 'none'

interface HostTeamRolePickerProps {
  /** All roles of the template; only its team roles are shown. */
  roles?: readonly AssignableRole[]
  value?: TeamAssignments
  onChange: (assignments: TeamAssignments) => void
  disabled?: boolean
  /** For copies sent by link: a role can be left out there, and its member signs each copy. */
  allowNone?: boolean
  excludedUserIds?: readonly string[]
}

/** Chooses the members who sign a template's team roles. Nobody can take two of them. */
export function HostTeamRolePicker(props: HostTeamRolePickerProps) {
  const { roles = [], value = {}, onChange, disabled, allowNone, excludedUserIds = [] } = props
  const t = useTranslation()
  const teamRoles = roles.filter(({ kind }) => kind === 'team')
  // The hook must run before the early return below, as hooks need the same order in each render;
  // the flag keeps it from reading the team when there is no team role.
  const team = useTeamMembers(teamRoles.length > 0)
  const { members, loading } = team
  if (teamRoles.length === 0) return null

  const assign = ({ roleId, memberUserId }: AssignableRole, chosen: string) => {
    // The role's old entry goes first. Picking the template's own member then leaves no entry, so
    // the role follows the template again; the empty option does the same.
    const others = Object.fromEntries(Object.entries(value).filter(([id]) => id !== roleId))
    if (!chosen || chosen === memberUserId) onChange(others)
    else onChange({ ...others, [roleId]: chosen === NONE ? null : chosen })
  }
  // Compares with whoever signs the other roles now, template members included, so a role that
  // nobody touched still blocks its member. The role itself is skipped, or its own choice would be
  // disabled.
  const isTaken = (userId: string, role: AssignableRole) =>
    excludedUserIds.includes(userId) ||
    teamRoles.some((other) => other !== role && assigneeOf(other, value) === userId)

  return (
    <fieldset className="grid min-w-0 gap-3">
      <legend className="mb-1 text-sm font-semibold">
        {allowNone ? t('Co-host also signs') : t('Host team')}
      </legend>
      <p className="text-xs text-muted-foreground">
        {allowNone
          ? t('These people sign each copy that you send.')
          : t('These people sign once for every copy, with you.')}
      </p>
      {teamRoles.map((role) => {
        // Null selects None, while an empty string selects the prompt to choose. An id that isn't
        // among the members gets an option of its own, since the select would otherwise have no
        // match to show.
        const assignee = assigneeOf(role, value)
        return (
          <NativeSelectField
            key={role.roleId}
            label={t('{role} · signed by', { role: role.name || t('Host team') })}
            error={describeMissingMember(team, assignee, t)}
            value={assignee ?? NONE}
            disabled={disabled || loading}
            onChange={(chosen) => assign(role, chosen)}
          >
            {allowNone && <option value={NONE}>{t('None')}</option>}
            {assignee === '' && <option value="">{t('Choose a team member')}</option>}
            {members.map((member) => (
              <option key={member.userId} value={member.userId} disabled={isTaken(member.userId, role)}>
                {memberLabel(member, t)}
              </option>
            ))}
            {assignee && !members.some(({ userId }) => userId === assignee) && (
              <option value={assignee}>{loading ? t('Loading…') : t('Assigned in the template')}</option>
            )}
          </NativeSelectField>
        )
      })}
    </fieldset>
  )
}
