/*
 * Carries out the assistant's requests about the people in a room: roles, stage, spotlight, tags,
 * hands, microphones, cameras, locks and removal. Handlers for one person are wrapped in
 * `onPerson`, which hands them the person along with the context and arguments; those for the
 * whole room stand bare. A handler compares the request with the meeting's current state, answers
 * directly if nothing needs to change, and otherwise makes a meeting or studio call whose reply
 * `settle` turns into a sentence. The tables are merged by spreading, so an action name used twice
 * would keep only the last handler.
 */
import { textOf } from '@protocol/fields'
import { canPresentRole } from '@protocol/roles'
import { text } from '@/lib/language/text'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import {
  oxaActionFailed as failed,
  oxaActionOk as ok,
  type OxaHandlers,
  settleOxaOutcome as settle,
} from '../outcomes'
import {
  assignedTo,
  changeParticipantRole,
  effectiveRoomRole,
  isHost,
  listedIdOf,
  onPerson,
  participantMatches,
  raisedHandOf,
} from './roomPeople'

/**
 * An entry may be an object with a `participantId` or the bare id itself, and both come out as an
 * id.
 */
const spotlightIdsOf = ({ spotlightedParticipants }: MeetingStateValue) =>
  spotlightedParticipants.map((entry) => entry.participantId ?? entry)

const ROLE_ACTIONS: OxaHandlers = {
  make_cohost: onPerson(({ meeting }, person) => {
    const { name, participantId } = person
    // Checked before the co-host list, so a host is never sent a co-host request and gets a
    // sentence that explains why.
    if (isHost(meeting, person))
      return ok(`${name} is the host, which already covers everything a co-host can do.`)
    if (listedIdOf(person, meeting.cohostIds)) return ok(`${name} is already a co-host.`)
    return settle(meeting.emitCohostSet(participantId, true), `${name} is now a co-host.`)
  }),

  remove_cohost: onPerson(({ meeting }, person) =>
    listedIdOf(person, meeting.cohostIds)
      ? settle(meeting.emitCohostSet(person.participantId, false), `${person.name} is no longer a co-host.`)
      : ok(`${person.name} isn't a co-host.`),
  ),

  set_role: onPerson(({ meeting }, person, args) => {
    const { name } = person
    // The host is refused before any role is compared or changed, so this action can't leave the
    // room without its host.
    if (isHost(meeting, person))
      return failed(`${name} is the host. Hand the host role to someone else first.`)
    // Anything other than exactly 'presenter' becomes 'attendee', including a missing or
    // misspelled role.
    const role = args.role === 'presenter' ? 'presenter' : 'attendee'
    const words = role === 'presenter' ? 'a presenter' : 'an attendee'
    if (effectiveRoomRole(meeting, person) === role) return ok(`${name} is already ${words}.`)
    return changeParticipantRole(meeting, person, role, `${name} is now ${words}.`)
  }),

  bring_on_stage: onPerson(async ({ meeting, studio }, person) => {
    const { name } = person
    // Has to come before the role check. Someone in the green room can still hold the presenter
    // role, and would otherwise be reported as already on stage.
    const backstageId = listedIdOf(person, meeting.greenRoomParticipants)
    if (backstageId) return settle(studio.sendToStage(backstageId, name), `${name} is live on stage.`)
    if (canPresentRole(effectiveRoomRole(meeting, person))) return ok(`${name} is already on stage.`)
    const result = await changeParticipantRole(meeting, person, 'presenter', `${name} is on stage now.`)
    const hand = raisedHandOf(meeting, person)
    // The hand is lowered only once the promotion has succeeded. It isn't awaited, so the answer
    // doesn't depend on it.
    if (result.ok && hand) void meeting.emitHandLower(hand.participantId)
    return result
  }),

  send_backstage: onPerson(({ meeting, studio }, person) => {
    const { name, participantId } = person
    const role = effectiveRoomRole(meeting, person)
    if (role === 'owner') return failed(`${name} is the host and stays on stage.`)
    if (!canPresentRole(role)) return ok(`${name} isn't on stage.`)
    // Only a plain presenter in a webinar-like room goes to the green room and keeps the role.
    // Anyone else who can present becomes an attendee: a presenter in an ordinary meeting, for
    // example, or a co-host in a webinar.
    if (role !== 'presenter' || !studio.isWebinarLike)
      return changeParticipantRole(meeting, person, 'attendee', `${name} is off stage (now an attendee).`)
    if (listedIdOf(person, meeting.greenRoomParticipants)) return ok(`${name} is already backstage.`)
    return settle(studio.sendBackstage(participantId, name), `${name} is backstage in the green room.`)
  }),

  transfer_host: onPerson(({ meeting }, person) =>
    isHost(meeting, person)
      ? ok(`${person.name} is already the host.`)
      : settle(
          meeting.emitHostTransfer(person.participantId, person.agoraUid),
          `${person.name} is the host now.`,
        ),
  ),
}

const MARK_ACTIONS: OxaHandlers = {
  spotlight: onPerson(({ meeting }, person) => {
    const { name, participantId } = person
    if (listedIdOf(person, spotlightIdsOf(meeting))) return ok(`${name} is already spotlighted.`)
    const sent = meeting.emitSpotlight(participantId, name, 'spotlight')
    return settle(sent, `${name} is spotlighted for everyone.`)
  }),

  remove_spotlight: onPerson(({ meeting }, person) => {
    const { name } = person
    // The id found in the list is the one sent back, so the request names the spotlight entry as
    // the room holds it.
    const listedId = listedIdOf(person, spotlightIdsOf(meeting))
    if (!listedId) return ok(`${name} isn't spotlighted.`)
    return settle(meeting.emitSpotlight(listedId, name, 'unspotlight'), `Took the spotlight off ${name}.`)
  }),

  tag_participant: onPerson(({ meeting }, person, { category }) => {
    const { name, participantId } = person
    // Both 'none' and an empty category become null, which clears the tag.
    const tag = category === 'none' ? null : textOf(category) || null
    // A person without an assignment is read as null too. Asking for 'none' on someone untagged
    // thus compares null with null and sends nothing.
    if (tag === (assignedTo(person, meeting.categoryAssignments) ?? null))
      return ok(tag ? `${name} is already tagged ${tag}.` : `${name} has no tag.`)
    const sent = meeting.emitCategoryAssign(participantId, tag)
    return settle(sent, tag ? `Tagged ${name} as ${tag}.` : `Cleared ${name}'s tag.`)
  }),

  lower_hand: onPerson(({ meeting }, person) => {
    const hand = raisedHandOf(meeting, person)
    if (!hand) return ok(`${person.name}'s hand isn't raised.`)
    return settle(meeting.emitHandLower(hand.participantId), `Lowered ${person.name}'s hand.`)
  }),

  lower_all_hands({ meeting }) {
    // Counted before the request goes out, because the sentence tells how many hands were up at
    // that time.
    const count = meeting.raisedHands.length
    if (count === 0) return ok(text('No hands are raised.'))
    const lowered = count === 1 ? text('Lowered the one raised hand.') : `Lowered all ${count} raised hands.`
    return settle(meeting.emitHandsLowerAll(), lowered)
  },
}

const DEVICE_ACTIONS: OxaHandlers = {
  mute: onPerson(({ meeting }, { participantId, agoraUid, name }) =>
    settle(meeting.emitForceMute(participantId, agoraUid), `Muted ${name}.`),
  ),

  // Differs from `mute_attendees` only in `presentersToo`, which extends the muting to presenters.
  mute_everyone: ({ meeting }) =>
    settle(
      meeting.emitForceMuteAttendees({ presentersToo: true }),
      text('Muted everyone except the hosts and co-hosts. Their mics are exactly as they were.'),
    ),

  mute_attendees: ({ meeting }) =>
    settle(meeting.emitForceMuteAttendees(), text('Muted all attendees. Presenters stay live.')),

  ask_to_unmute: onPerson(async ({ meeting, studio }, person) => {
    const { participantId, agoraUid, name } = person
    const role = effectiveRoomRole(meeting, person)
    // A viewer needs promotion in any room, an attendee only where the audience can't speak. An
    // attendee in an ordinary meeting is just asked to unmute.
    const needsPromotion = role === 'viewer' || (role === 'attendee' && studio.isAudienceOnly)
    const asked = await settle(meeting.emitGrantUnmute(participantId, agoraUid), `Asked ${name} to unmute.`)
    // Promotion follows only an unmute request that went through, so a refused request leaves the
    // role alone.
    if (!asked.ok || !needsPromotion) return asked
    const sent = meeting.emitRoleAssign(participantId, 'presenter')
    return settle(sent, `Invited ${name} to speak. They're a presenter now and can unmute.`)
  }),

  ask_everyone_to_unmute: ({ meeting }) =>
    settle(meeting.emitGrantUnmuteAll(), text('Everyone can unmute now.')),

  camera_off: onPerson(({ meeting }, { participantId, agoraUid, name }) =>
    settle(meeting.emitCameraControl(participantId, 'force-off', agoraUid), `Turned off ${name}'s camera.`),
  ),

  ask_camera_on: onPerson(({ meeting }, { participantId, agoraUid, name }) =>
    settle(
      meeting.emitCameraControl(participantId, 'request-on', agoraUid),
      `Asked ${name} to turn their camera on.`,
    ),
  ),

  all_cameras_off: ({ meeting }) =>
    settle(meeting.emitForceDisableAllCameras(), text("Turned off everyone else's camera.")),

  all_cameras_on: ({ meeting }) =>
    settle(meeting.emitForceEnableAllCameras(), text('Asked every guest to turn their camera on.')),

  lock_participant: onPerson(({ meeting }, person, args) => {
    const { name, participantId } = person
    // Only a literal true locks; a missing value or the string 'true' means unlock.
    const locks = args.locked === true
    const listedId = listedIdOf(person, meeting.lockedParticipants)
    // Compares the wish with the list: locking someone listed or unlocking someone unlisted
    // changes nothing.
    if (locks === (listedId !== undefined))
      return ok(locks ? `${name}'s controls are already locked.` : `${name}'s controls aren't locked.`)
    // After the check above, a listed id exists only when unlocking, so unlocking uses the id in
    // the list and locking uses the person's own.
    const sent = meeting.emitLockParticipant(listedId ?? participantId, locks)
    return settle(sent, `${locks ? 'Locked' : 'Unlocked'} ${name}'s mic and camera controls.`)
  }),

  stop_screen_share: onPerson(({ meeting, studio }, person) => {
    const { participantId, agoraUid: rawUid, name } = person
    const { isSharing, presenterId, presenterAgoraUid, presenterName } = meeting.screenShareState
    if (!isSharing) return ok(text('Nobody is sharing their screen.'))
    // The sharer may be known by participant id or by Agora uid, so a match on either is enough.
    // Without this check, a request naming the wrong person would go on to stop a share that isn't
    // theirs.
    if (!listedIdOf(person, [presenterId, presenterAgoraUid]))
      return failed(`${name} isn't sharing. ${presenterName || 'Someone else'} is.`)
    return settle(studio.stopScreenShare({ participantId, rawUid, name }), `Stopped ${name}'s screen share.`)
  }),
}

const REMOVAL_ACTIONS: OxaHandlers = {
  remove_participant: onPerson(({ meeting, selfId }, person) => {
    const { participantId, agoraUid, name } = person
    // Comes before the host check, so a host who names themselves is told to use Leave and not
    // that the host can't be removed.
    if (participantMatches(person, selfId))
      return failed(text("I can't remove you. Use Leave when you're ready to go."))
    if (isHost(meeting, person)) return failed(`${name} is the host and can't be removed.`)
    return settle(meeting.emitKickParticipant(participantId, agoraUid), `Removed ${name} from the meeting.`)
  }),

  ban_participant: onPerson(({ meeting, selfId }, person) => {
    const { participantId, agoraUid, name } = person
    if (participantMatches(person, selfId)) return failed(text("I can't ban you."))
    if (isHost(meeting, person)) return failed(`${name} is the host and can't be banned.`)
    const sent = meeting.emitBanParticipant(participantId, agoraUid)
    return settle(sent, `Removed ${name} and blocked them from coming back.`)
  }),

  shadow_ban: onPerson(({ meeting, selfId }, person) => {
    const { participantId, name } = person
    if (participantMatches(person, selfId)) return failed(text("I can't hide your own chat."))
    // Hiding only ever goes one way here: the request below always passes true, and someone
    // already listed is left as they are.
    if (listedIdOf(person, meeting.shadowBannedParticipants)) return ok(`${name}'s chat is already hidden.`)
    const sent = meeting.emitShadowBanParticipant(participantId, true)
    return settle(sent, `${name}'s chat messages are hidden from everyone else now.`)
  }),
}

/** What the assistant does to people. She sends nothing where the room is already as asked. */
export const OXA_PEOPLE_ACTIONS: OxaHandlers = {
  ...ROLE_ACTIONS,
  ...MARK_ACTIONS,
  ...DEVICE_ACTIONS,
  ...REMOVAL_ACTIONS,
}
