/*
 * Loads the rooms that can be assigned and carries out the actions on team members. The actions
 * call the operations that teamOperations builds from the workspace, and they share two pieces of
 * state: the id of the row at work and an invite link that waits to be copied. Resending, removing
 * and changing a clinic role pass through onRow, which marks the row, turns a failure into a toast
 * and clears the mark. Submitting shows a toast as well but rethrows, since its caller has to know
 * about the failure.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { idText, listOf, textOf } from '@protocol/fields'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { unwrapList } from '@/lib/api/answers'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { translateErrorMessage } from '@/lib/language/errorText'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { useWorkspace } from '../../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import { teamOperations } from '../../data/team'
import {
  describeTeamError,
  hasJoined,
  type TeamMember,
  type TeamRoomSlot,
  type TeamValues,
} from './teamMember'

/** The rooms that access can be given to. */
export function useRoomSlots() {
  const { client, account } = useWorkspace()
  // The account id is part of the key, so rooms cached for one account are not shown for another.
  return useQuery({
    ...CONSOLE_QUERY_RULES,
    queryKey: ['teamRoomSlots', account?.id],
    // Fields are normalised first and entries whose id comes out empty are dropped afterwards,
    // because a room without an id cannot be assigned.
    queryFn: async (): Promise<TeamRoomSlot[]> =>
      unwrapList(await client.read('/team/rooms/assignable'))
        .map(({ id, name, aliases }) => ({
          id: idText(id),
          name: textOf(name),
          aliases: listOf(aliases).map(idText),
        }))
        .filter(({ id }) => id),
  })
}

const REVOKE_QUESTION = {
  title: text('Revoke invitation?'),
  description: text('The invite link will be immediately invalidated. You can send a new invitation later.'),
  confirmLabel: text('Revoke'),
}

const UPDATE_FAILED = text('Failed to update team member.')

/** What the owner does with the team; each action tells how it went. */
export function useTeamActions() {
  const t = useTranslation()
  const team = teamOperations(useWorkspace())
  const [busyId, setBusyId] = useState('')
  const [inviteUrl, setInviteUrl] = useState('')

  const tellFailure = (error: unknown, fallback: string) =>
    toast.error(translateErrorMessage(t, describeTeamError(error, fallback)))
  // The catch comes before the mark is cleared, so a row is released after a failed request too,
  // and the failure ends here as a toast.
  async function onRow({ id }: TeamMember, fallback: string, work: () => Promise<unknown>) {
    setBusyId(id)
    await work().catch((error: unknown) => tellFailure(error, fallback))
    setBusyId('')
  }

  return {
    busyId,
    /** A link that no mail has carried, until it is copied. */
    inviteUrl,
    dropInviteUrl: () => setInviteUrl(''),

    /** Rejects after a failure, so that the dialog stays open. */
    async submit(
      member: TeamMember | null,
      values: Partial<TeamValues>,
      headers: KeyHeader,
      openedRoomIds: readonly string[],
    ) {
      try {
        // Without a member this is an invitation, and that call alone carries the idempotency key
        // as its requestKey. An update takes the ids of the opened rooms instead.
        const { warning } = await (member
          ? team.updateMember(member.id, values, openedRoomIds)
          : team.inviteMember({ ...values, requestKey: headers['Idempotency-Key'] }))
        // A warning comes with a call that did succeed, so it takes the place of the success toast
        // and nothing is rethrown.
        if (textOf(warning)) toast.warning(t(textOf(warning)))
        else toast.success(member ? t('Team member updated') : t('Invitation sent'))
      } catch (error) {
        tellFailure(error, member ? UPDATE_FAILED : text('Failed to send invitation.'))
        throw error
      }
    },

    resend: (member: TeamMember) =>
      onRow(member, text('Failed to resend invitation.'), async () => {
        const answer = await team.resendInvite(member.id)
        // A returned link means that somebody has to pass it on by hand, so it is kept in state
        // and no success toast appears.
        if (answer.inviteUrl) setInviteUrl(answer.inviteUrl)
        else toast.success(t('Invitation resent'))
      }),

    async remove(member: TeamMember) {
      const removeQuestion = {
        title: t('Remove {name}?', { name: member.displayName }),
        description: text(
          'They will lose access to this workspace immediately. You will need to re-invite them to restore access.',
        ),
        confirmLabel: text('Remove'),
        cancelLabel: text('Cancel'),
      }
      // Someone who has not joined holds just an invitation, so the question speaks of revoking
      // it. Both cases end in the same removeMember call.
      const question = hasJoined(member) ? removeQuestion : REVOKE_QUESTION
      // The question comes before onRow, so declining it leaves the row unmarked and sends no
      // request.
      if (!(await confirmDialog({ ...question, tone: 'danger', icon: 'shield' }))) return
      await onRow(member, UPDATE_FAILED, async () => {
        await team.removeMember(member.id)
        toast.success(hasJoined(member) ? t('Team member removed') : t('Invite revoked'))
      })
    },

    setClinicRole: (member: TeamMember, role: string) =>
      onRow(member, text('Failed to update clinic role.'), async () => {
        await team.setClinicRole(member.id, role)
        toast.success(t('Clinic role updated'))
      }),
  }
}

export type TeamActions = ReturnType<typeof useTeamActions>
