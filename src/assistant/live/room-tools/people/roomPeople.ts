import { type AnyRecord, idText, recordOf, textOf } from '@protocol/fields'
import type { OxaActionResult, OxaPerson } from '@protocol/oxa/tools'
import { normalizePermissionRole, type PermissionRole } from '@protocol/roles'
import { text } from '@/lib/language/text'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import {
  oxaActionFailed,
  type OxaAnswer,
  type OxaHandler,
  type OxaToolContext,
  settleOxaOutcome,
} from '../outcomes'

/** Makes the handler of an action that concerns one person. */
export const onPerson =
  (act: (context: OxaToolContext, person: OxaPerson, args: AnyRecord) => OxaAnswer): OxaHandler =>
  (context, args) => {
    const { participantId, agoraUid, name, role } = recordOf(args.participant)
    const person = {
      participantId: idText(participantId),
      agoraUid: idText(agoraUid) || undefined,
      name: textOf(name),
      role: textOf(role) || undefined,
    }
    return person.participantId || person.agoraUid
      ? act(context, person, args)
      : oxaActionFailed(text('Which one?'))
  }

/** The room's lists name people by participant id or by media uid. */
export const participantMatches = ({ participantId, agoraUid }: OxaPerson, id: unknown): boolean =>
  idText(id) !== '' && (idText(id) === participantId || idText(id) === agoraUid)

/** The id under which a list holds the person; undefined when it does not. */
export const listedIdOf = (person: OxaPerson, ids: readonly unknown[]): string | undefined =>
  ids.map(idText).find((id) => participantMatches(person, id))

export const isHost = ({ currentHostId }: MeetingStateValue, person: OxaPerson): boolean =>
  participantMatches(person, currentHostId)

export const raisedHandOf = ({ raisedHands }: MeetingStateValue, person: OxaPerson) =>
  raisedHands.find(({ participantId, agoraUid }) => listedIdOf(person, [participantId, agoraUid]))

/** The person's value in a map whose keys are participant ids or media uids. */
export const assignedTo = (person: OxaPerson, map: Readonly<Record<string, string>>): string | undefined =>
  map[person.participantId] ?? (person.agoraUid ? map[person.agoraUid] : undefined)

/** What the person is in the room right now. */
export function effectiveRoomRole(meeting: MeetingStateValue, person: OxaPerson): PermissionRole {
  if (isHost(meeting, person)) return 'owner'
  if (listedIdOf(person, meeting.cohostIds)) return 'admin'
  return normalizePermissionRole(assignedTo(person, meeting.roleAssignments) ?? person.role ?? 'attendee')
}

/** A co-host loses that mark first; when that is refused, the role stays. */
export async function changeParticipantRole(
  meeting: MeetingStateValue,
  person: OxaPerson,
  role: 'presenter' | 'attendee',
  success: string,
): Promise<OxaActionResult> {
  if (listedIdOf(person, meeting.cohostIds)) {
    const removal = await settleOxaOutcome(meeting.emitCohostSet(person.participantId, false), '')
    if (!removal.ok) return removal
  }
  return settleOxaOutcome(meeting.emitRoleAssign(person.participantId, role), success)
}
