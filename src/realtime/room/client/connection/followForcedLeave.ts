/*
 * Follows the two events by which the room puts this page out: a forced disconnect and the end of
 * a webinar. Each handler first checks that the notice concerns this page or its person, then
 * hands `room.putOut` a record with the reason. A forced disconnect can also end more gently, in
 * the waiting room or as a refusal, and then the page is not put out. Removals are remembered on
 * the way, because later joins list them.
 */
import { idText, numberOrNull } from '@protocol/fields'
import { normalizePermissionRole } from '@protocol/roles'
import type { ForceDisconnect } from '@protocol/room/events'
import { rememberRemovalHold } from '../../credentials/removalHold'
import { isSameIdText, textOrNull } from '../../records/fields'
import { isOtherWebinarLaunch } from '../../records/session/sessionStart'
import type { RoomCore } from '../RoomCore'
import { EMPTY_SNAPSHOT, type ForcedLeave } from '../state/RoomState'
import type { Refusals } from './Refusals'
import { noteSeenRemoval } from './seenRemovals'

/**
 * A notice that names neither a participant nor a user is meant for everybody. Otherwise the
 * participant id decides first, and the account id only when that does not match.
 */
function isAboutThisPage({ inputs, self }: RoomCore, notice: ForceDisconnect): boolean {
  const { targetParticipantId, userId, clientSessionId } = notice
  if (!targetParticipantId && !userId) return true
  if (isSameIdText(targetParticipantId, inputs.participantId)) return true
  if (!isSameIdText(userId, inputs.accountUserId)) return false
  // A takeover is meant for the account's other pages, not for the page that took over.
  const isTakeover = !notice.reason || notice.reason === 'joined-from-another-device'
  // All three parts must hold. A notice with another reason, or one that names a participant, puts
  // this page out even if it carries this page's own session id.
  const isOwnTakeover = isTakeover && !targetParticipantId && clientSessionId === self.clientSessionId
  return !isOwnTakeover
}

const describe = (notice: ForceDisconnect): ForcedLeave => ({
  reason: textOrNull(notice.reason) ?? 'joined-from-another-device',
  targetParticipantId: textOrNull(notice.targetParticipantId),
  userId: textOrNull(notice.userId),
  maxAttendees: numberOrNull(notice.maxAttendees),
  currentAttendees: numberOrNull(notice.currentAttendees),
  viewOnlyOverflowAllowed: notice.viewOnlyOverflowAllowed === true,
  viewerRoomId: textOrNull(notice.viewerRoomId),
  clientSessionId: textOrNull(notice.clientSessionId),
  webinarId: textOrNull(notice.webinarId),
  registrationPresented: notice.registrationPresented === true,
})

/** Whether a person stays when the webinar ends for its audience. */
export function staysAfterWebinar(
  person: { isHost: boolean; isCohost: boolean; role: string | null },
  keepRoles: readonly string[],
): boolean {
  const role = normalizePermissionRole(person.role)
  // The role counts only when one is given, so whatever the normalizing makes of null cannot turn
  // a guest into a host or co-host.
  const isHost = person.isHost || (!!person.role && role === 'owner')
  const isCohost = person.isCohost || (!!person.role && role === 'admin')
  return (isHost && keepRoles.includes('host')) || (isCohost && keepRoles.includes('cohost'))
}

/** Obeys the room when it puts this page out, or sends it elsewhere. */
export function followForcedLeave(room: RoomCore, refusals: Refusals): void {
  const { socket, store, inputs } = room

  socket.on('meeting-state:force-disconnect', (notice) => {
    if (!room.isLive() || !isAboutThisPage(room, notice)) return
    // Both are noted before the branches below, so that a page sent to the waiting room remembers
    // them too.
    noteSeenRemoval(inputs.meetingId, notice.removalId)
    rememberRemovalHold(inputs.meetingId, notice.rejoinAfterMs)
    if (notice.reason === 'waiting_room_required') {
      inputs.onWaitingRoomRequired?.()
      return
    }
    // Compared by identity: a page counts as inside as soon as any other snapshot has replaced the
    // empty one.
    const wasInside = store.get().snapshot !== EMPTY_SNAPSHOT
    if (notice.reason === 'visit_state_recovering' && wasInside) {
      refusals.take({ reason: notice.reason })
      return
    }
    const details = describe(notice)
    room.putOut(details)
    // Tests the described reason, not the notice's own: `describe` fills in a takeover when the
    // room gave none, and that must close the socket as well.
    if (details.reason === 'joined-from-another-device') socket.disconnect()
  })

  socket.on('meeting-state:webinar-ended', ({ keepRoles, launchedAt, webinarLaunchedAt }) => {
    const { snapshot } = store.get()
    const ended = { launchedAt: launchedAt ?? webinarLaunchedAt }
    if (!room.isLive() || isOtherWebinarLaunch(ended, snapshot.webinarLaunchedAt)) return
    const { participantId, agoraUid } = inputs
    const { hostId, cohostIds, roleAssignments } = snapshot
    const person = {
      isHost: isSameIdText(hostId, participantId),
      isCohost: cohostIds.some((id) => room.isOwn({ participantId: id, agoraUid: id, accountUserId: id })),
      role: roleAssignments[participantId] ?? roleAssignments[idText(agoraUid)] ?? null,
    }
    // Without a list, hosts and co-hosts stay. An empty list is obeyed as it is and keeps nobody.
    if (staysAfterWebinar(person, Array.isArray(keepRoles) ? keepRoles : ['host', 'cohost'])) return
    room.putOut({
      reason: 'webinar-ended',
      targetParticipantId: participantId,
      targetAgoraUid: textOrNull(agoraUid),
    })
  })
}
