/*
 * Finds the people who could take over as host and hands the room to the chosen one. The list is
 * built from the room's participants, and the ids of the picked entry go to the room as they are.
 * This page leaves only after a confirmed transfer; otherwise it stays and shows why.
 */
import { normalizePermissionRole } from '@protocol/roles'
import type { RoomParticipant } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { ROLE_RANK } from '@/lib/studio/roles'
import { showToast, toast } from '@/lib/toasts/toast'
import type { Studio } from '../../state/Studio'
import { leaveOnPurpose } from '../leaving/leaveStudio'

/** Somebody who could take over as host. */
export interface HostCandidate {
  participantId: string
  agoraUid: string
  name: string
  role: string
}

/** Who is there and could take over: co-hosts first, then by name. */
export function listHostCandidates(
  people: readonly RoomParticipant[],
  ownParticipantId: string,
): HostCandidate[] {
  // A role without a rank sorts behind the ranked ones.
  const rankOf = (role: string) => ROLE_RANK[role] ?? 99
  // The uid replaces a missing participant id before the second filter, so that filter drops
  // people with neither id, this person and the owner. Equal ranks are ordered by name.
  return people
    .filter(({ connectionState }) => connectionState !== 'disconnected')
    .map(({ participantId, agoraUid, displayName, name, role }) => ({
      participantId: participantId || agoraUid,
      agoraUid,
      name: displayName || name,
      role: normalizePermissionRole(role),
    }))
    .filter(
      ({ participantId, role }) => participantId && participantId !== ownParticipantId && role !== 'owner',
    )
    .sort((one, other) => rankOf(one.role) - rankOf(other.role) || one.name.localeCompare(other.name))
}

/** Hands the room over, and leaves it only once the room has confirmed the new host. */
export async function confirmHostTransfer(
  studio: Studio,
  { participantId, agoraUid }: HostCandidate,
): Promise<void> {
  studio.panels.closeDialog('hostTransfer')
  const progress = showToast({ title: translate('Transferring host…'), duration: 16_000 })
  const outcome = await studio.room.get().emitHostTransfer(participantId, agoraUid)
  // Taken down before the outcome is looked at, so it never stands beside the error.
  progress.dismiss()
  if (outcome.ok) return leaveOnPurpose(studio, 'Error transferring host:')
  toast.error(translate('Host transfer not confirmed — you are still in the meeting'), {
    description: outcome.error || translate('Check the current host before trying again.'),
  })
}
