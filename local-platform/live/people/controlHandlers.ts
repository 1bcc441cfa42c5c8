/*
 * Turns what hosts ask about a room's settings, microphones and cameras into new room state and
 * messages to the people in it. A settings request is checked against the caller's rights and
 * reduced to real differences. It then passes through changeControls, which handles the effects on
 * people, and applyControls, which stores the controls and raises their version numbers. Changes
 * from outside the room enter at applyControls directly. Requests about one person change that
 * participant and tell only them, while a page that unmutes itself is checked against the mutes
 * set here.
 */
import { type AnyRecord, numberOf, numberOrNull, recordOf } from '@protocol/fields'
import { canPresentRole } from '@protocol/roles'
import { DEFAULT_HOST_CONTROLS, type HostControlChanges } from '@protocol/room/records'
import { DOCTORS_DECIDE } from '../../workspace/rooms/doctorsDoor'
import { assistantOf } from '../assistant/RoomAssistant'
import { managesDoor } from '../clinic/visitDoor'
import { forgetAbsentGuests } from '../doors/forgetAbsentGuests'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { areControlsLocked, maySend } from '../rooms/rights'
import { roleOf } from '../rooms/roles'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { type Handlers, needHost, needManager, type RoomCaller } from '../socket/roomCaller'
import { speechOf } from '../speech/speech'
import { endForbiddenShares } from '../stage/screenShares'
import { reviewWaitingRoom } from '../waiting-room/reviewWaitingRoom'
import { letUnmute, muteReason, muteUntilLifted } from './forceMutes'
import { needStageAccess } from './stageRights'

/**
 * Only these names are taken over as switches, so a page cannot set the version counters that are
 * kept in the same object. The ones written out are added to the keys of the defaults.
 */
const CONTROLS = [
  ...(Object.keys(DEFAULT_HOST_CONTROLS) as (keyof HostControlChanges)[]),
  'muteAttendees',
  'camerasOff',
  'transcriptionOff',
  'peopleListHidden',
  'recordingOff',
  'recordingByHostOnly',
] as const
/** The controls that only the host may change, and no co-host. */
const OF_HOST: readonly string[] = ['recordingOff', 'recordingByHostOnly']
/**
 * A change to one of these needs the right to manage the door, and has the people who wait looked
 * at again once it is stored.
 */
const OF_WAITING_ROOM: readonly string[] = ['waitingRoomEnabled', 'autoAdmitRegistered', 'meetingLocked']

/** The sent controls that exist and would change something. */
function changesIn({ state }: RoomCaller, controls: unknown): HostControlChanges {
  // Transcription that is off stays off for the session.
  const sent = {
    ...recordOf(controls),
    ...(state.hostControls.transcriptionOff && { transcriptionOff: true }),
  } as AnyRecord
  // A control that was never set counts as false, so sending false for it is no change. If
  // transcriptionOff is already true, a sent false was overwritten with true above, equals the
  // state and drops out here.
  const switched = CONTROLS.filter(
    (name) => typeof sent[name] === 'boolean' && sent[name] !== (state.hostControls[name] ?? false),
  )
  // A limit is cut to a whole number: 12.7 becomes 12, while 0.5 becomes 0 and is ignored like a
  // negative one.
  const places = Math.floor(numberOf(sent.maxParticipants))
  return {
    ...Object.fromEntries(switched.map((name) => [name, sent[name]])),
    ...(places > 0 && places !== state.hostControls.maxParticipants && { maxParticipants: places }),
  }
}

/** Applies controls, marks the new copy as the newest, and tells everybody. */
function applyControls(
  { live, room, state }: Pick<RoomCaller, 'live' | 'room' | 'state'>,
  changes: HostControlChanges,
) {
  const { hostControls: before } = state
  const isAboutWaiting = Object.keys(changes).some((name) => OF_WAITING_ROOM.includes(name))
  // The counters rise by different rules. muteAllVersion counts only when muteAll is set to true,
  // but muteAttendeesVersion counts whenever the key is present, so switching it off takes 4 to 5
  // as well. Callers must therefore leave muteAttendees out if they do not mean to change it.
  state.hostControls = {
    ...before,
    ...changes,
    muteAllVersion: count(before.muteAllVersion, changes.muteAll),
    muteAttendeesVersion: (before.muteAttendeesVersion ?? 0) + Number('muteAttendees' in changes),
    __policyRevision: count(before.__policyRevision, true),
    __waitingRoomPolicyRevision: count(before.__waitingRoomPolicyRevision, isAboutWaiting),
  }
  room.tell('meeting-state:host-controls-changed', { hostControls: state.hostControls })
  if (changes.allowGuestScreenShare === false) endForbiddenShares(room)
  // Guests get the names that were kept from them, or no more.
  if ('peopleListHidden' in changes)
    for (const participant of room.participants.values()) room.sendRoster(participant)
  if (changes.transcriptionOff) {
    speechOf(live.platform).agentOf(room, state).stop()
    assistantOf(live.platform, room).presence.publishState()
  }
  // This has to come after the new controls are in the state, as both calls get only the room and
  // no changes.
  if (isAboutWaiting) {
    forgetAbsentGuests(live, room)
    reviewWaitingRoom(live, room)
  }
  room.changed()
}

/** What a host changes from within the room. */
export function changeControls(
  caller: RoomCaller,
  changes: HostControlChanges,
  { presentersToo = false } = {},
) {
  const { state, room, participant } = caller
  // When somebody without a standing changes the waiting room, hadLobby keeps how it was before
  // their first change. If it was on and they switch it off and on again, hadLobby stays true
  // throughout. A change by somebody with a standing clears it. It must be read before
  // applyControls replaces the controls.
  if ('waitingRoomEnabled' in changes) {
    const isByGuest = participant.standing === null
    state.hadLobby = isByGuest ? (state.hadLobby ?? state.hostControls.waitingRoomEnabled) : undefined
  }
  if (changes.muteAll) {
    state.mutedAllBy = caller.id
    muteUntilLifted(state, othersIn(caller))
  }
  // This also withdraws the permission that a single person got through a camera request, and
  // includes the caller.
  if (changes.camerasOff) for (const other of room.participants.values()) other.mayShowCamera = false
  applyControls(caller, changes)
  // The notice waits until applyControls has counted, so that it carries the new number: with 2
  // before, everybody else is told 3.
  if (changes.muteAll) {
    const { muteAllVersion = 0 } = state.hostControls
    const notice = { muteAllVersion, senderName: participant.person.name }
    room.tell('meeting-state:force-mute-all', notice, { except: participant })
  }
  if (changes.muteAttendees) muteAttendees(caller, presentersToo)
}

/**
 * For a waiting room that was switched on in the settings of a room or its event. Strangers may
 * have come, so the running session gets it, too. If it is switched off there, the session's hosts
 * keep theirs.
 */
export function shutDoor(live: LivePlatform, isMeant: (room: LiveRoom) => boolean) {
  for (const room of live.rooms.all().filter(isMeant)) {
    const { state } = room
    // Rooms that already have people wait are skipped, so their policy revisions do not rise for
    // nothing.
    if (state && !state.hostControls.waitingRoomEnabled)
      applyControls({ live, room, state }, { waitingRoomEnabled: true })
  }
}

/** Changes the running sessions that are meant, as their own hosts could. */
export function changeRunning(
  live: LivePlatform,
  isMeant: (room: LiveRoom) => boolean,
  changes: HostControlChanges,
) {
  // This goes past changeControls, so it mutes nobody, leaves hadLobby as it is and needs no
  // caller.
  for (const room of live.rooms.all().filter(isMeant))
    if (room.state) applyControls({ live, room, state: room.state }, changes)
}

const count = (version: number | undefined, hasChanged: boolean | undefined) =>
  (version ?? 0) + Number(hasChanged === true)

const othersIn = ({ room, participant }: RoomCaller) =>
  [...room.participants.values()].filter((other) => other !== participant)

function muteAttendees(caller: RoomCaller, presentersToo: boolean) {
  const { room, state, participant } = caller
  const meant = [...room.participants.values()].filter(({ person }) => {
    const role = roleOf(state, person.participantId)
    return !canPresentRole(role) || (presentersToo && role === 'presenter')
  })
  // Everybody who is meant gets muted in one call, and the one version it returns goes into the
  // notice to the room.
  const forceMuteVersion = muteUntilLifted(state, meant)
  const { muteAllVersion = 0 } = state.hostControls
  room.tell(
    'meeting-state:force-mute-attendees',
    { forceMuteVersion, muteAllVersion, presentersToo },
    { except: participant },
  )
  // applyControls reported its change before these mutes were made, and a repeated mute does not
  // pass through it at all.
  room.changed()
}

function needDoorkeeper(
  { live, room, participant: { standing, isKeptFromVisits } }: RoomCaller,
  { waitingRoomEnabled }: HostControlChanges,
) {
  // The caller must have passed needManager before, which is why runsRoom is simply true here.
  if (!managesDoor(live.platform, room, { standing, runsRoom: true })) throw notAllowed()
  // Such a person may still switch the waiting room on, just not off.
  if (isKeptFromVisits && waitingRoomEnabled === false)
    throw new Denied('not_allowed', DOCTORS_DECIDE.unlocking)
}

/**
 * A doctor may have locked the room instead of having people wait. If a colleague who may not see
 * patients unlocks it, people knock.
 */
function unlockForThoseWhoKnock(
  { state: { hostControls }, participant }: RoomCaller,
  changes: HostControlChanges,
): HostControlChanges {
  // With the waiting room off, a sent meetingLocked of false becomes meetingLocked false plus
  // waitingRoomEnabled true. If people already have to wait, unlocking needs no addition.
  const opensDoor = changes.meetingLocked === false && !hostControls.waitingRoomEnabled
  return opensDoor && participant.isKeptFromVisits ? { ...changes, waitingRoomEnabled: true } : changes
}

/**
 * Finds the person a request is about. The right is checked first, so somebody who runs nothing is
 * refused before the lookup. The names in the notice come from the participant found, not from
 * what was sent.
 */
const needTarget = (caller: RoomCaller, person: { participantId?: unknown; agoraUid?: unknown }) => {
  needManager(caller)
  const target = caller.room.find(person)
  if (!target) throw notThere()
  const { participantId: targetParticipantId, agoraUid: targetAgoraUid } = target.person
  return {
    target,
    named: { targetParticipantId, targetAgoraUid, senderName: caller.participant.person.name },
  }
}

/** The settings of the room, and everybody's microphone and camera as far as hosts decide on them. */
export const controlHandlers: Handlers = {
  'meeting-state:host-controls-update': ({ controls, expectedMuteAttendeesVersion }, caller) => {
    needManager(caller)
    const { muteAttendeesVersion = 0 } = caller.state.hostControls
    // Two hosts may both have seen version 4. The first change to muteAttendees makes it 5, and
    // the second host, who still expects 4, is refused. A page that sends no expected version
    // skips this check.
    if (expectedMuteAttendeesVersion !== undefined && expectedMuteAttendeesVersion !== muteAttendeesVersion) {
      throw new Denied('superseded', 'Another host has just changed this.')
    }
    const changes = changesIn(caller, controls)
    // This stands before the checks for single controls, which look only at real differences. A
    // co-host may therefore send all settings back, including those of the host, as long as those
    // are unchanged.
    if (Object.keys(changes).length === 0) return { ok: true, unchanged: true }
    const isAbout = (names: readonly string[]) => Object.keys(changes).some((name) => names.includes(name))
    // Both checks throw before anything is stored, so a request with one forbidden control changes
    // none of the others either.
    if (isAbout(OF_HOST)) needHost(caller)
    if (isAbout(OF_WAITING_ROOM)) needDoorkeeper(caller, changes)
    changeControls(caller, unlockForThoseWhoKnock(caller, changes))
    return { ok: true }
  },

  'meeting-state:force-mute': (person, caller) => {
    const { target, named } = needTarget(caller, person)
    const forceMuteVersion = muteUntilLifted(caller.state, [target])
    const notice = { ...named, forceMuteVersion, ...muteReason(caller.state, target) }
    caller.room.tellOne(target, 'meeting-state:force-muted', notice)
    caller.room.changed()
    return { ok: true }
  },

  'meeting-state:force-mute-all': (_, caller) => {
    needManager(caller)
    // It does not go through changesIn, so a second request while muteAll is already true still
    // raises the version and mutes everybody else again.
    changeControls(caller, { muteAll: true })
    return { ok: true }
  },

  'meeting-state:force-mute-attendees': ({ presentersToo }, caller) => {
    // If the rule is already on, people are muted again without raising muteAttendeesVersion.
    // Otherwise changeControls stores the rule and then calls muteAttendees itself.
    needManager(caller)
    // They stay muted until a host allows their microphones again: that is the rule which all hosts see.
    if (caller.state.hostControls.muteAttendees) muteAttendees(caller, presentersToo === true)
    else changeControls(caller, { muteAttendees: true }, { presentersToo: presentersToo === true })
    return { ok: true }
  },

  'meeting-state:grant-unmute': (person, caller) => {
    const { target, named } = needTarget(caller, person)
    const { participantId } = target.person
    // Somebody who may not send yet would need the stage as well, so the caller must be entitled
    // to give that. It is checked before the mute is lifted.
    if (!maySend(caller.state, participantId)) needStageAccess(caller, participantId)
    letUnmute([target])
    caller.room.tellOne(target, 'meeting-state:unmute-granted', named)
    caller.room.changed()
    return { ok: true }
  },

  'meeting-state:grant-unmute-all': (_, caller) => {
    needManager(caller)
    const { room, state, participant } = caller
    letUnmute(room.participants.values())
    // muteAttendees is sent along only if it was on, because its mere presence raises the version
    // that other hosts are compared with. If neither rule is on, the controls stay untouched and
    // only the single mutes are lifted.
    const { muteAll, muteAttendees: keepsMuted } = state.hostControls
    if (muteAll || keepsMuted)
      changeControls(caller, { muteAll: false, ...(keepsMuted && { muteAttendees: false }) })
    room.tell(
      'meeting-state:unmute-granted-all',
      { senderName: participant.person.name },
      { except: participant },
    )
    room.changed()
    return { ok: true }
  },

  'meeting-state:camera-control': ({ action, ...person }, caller) => {
    const { target, named } = needTarget(caller, person)
    if (action !== 'force-off' && action !== 'request-on') throw new Denied('invalid')
    // The message is not kept for them, so they would come back with the camera as it was.
    if (!target.socket) throw new Denied('disconnected', 'They are reconnecting. Try again in a moment.')
    target.mayShowCamera = action === 'request-on'
    target.isCameraHeld = action === 'force-off'
    caller.room.tellOne(target, 'meeting-state:camera-control', { ...named, action })
    caller.room.changed()
    return { ok: true }
  },

  'meeting-state:cameras-off-all': (_, caller) => {
    needManager(caller)
    const { room, participant } = caller
    // This is applied even if camerasOff is already true, which ends permissions given to single
    // people since.
    changeControls(caller, { camerasOff: true })
    room.tell(
      'meeting-state:cameras-off-all',
      { senderName: participant.person.name },
      { except: participant },
    )
    return { ok: true }
  },

  'meeting-state:cameras-on-all': (_, caller) => {
    needManager(caller)
    const { room, participant, state } = caller
    if (state.hostControls.camerasOff) changeControls(caller, { camerasOff: false })
    room.tell(
      'meeting-state:cameras-on-all',
      { senderName: participant.person.name },
      { except: participant },
    )
    return { ok: true }
  },

  'meeting-state:self-unmuted': ({ forceMuteVersion }, { state, participant, room }) => {
    // A mute with a reason holds until a host has allowed this person's microphone, whatever
    // version their page sends.
    const isHeld = muteReason(state, participant).reason !== undefined && !participant.mayUnmute
    if (isHeld || areControlsLocked(state, participant)) throw new Denied('host_microphone_locked')
    // The page has to name a version at least as new as its last mute. If that was 3, an answer
    // with 2 is refused and one with 3 passes. A missing number counts as 0.
    if (
      participant.forceMuteVersion !== null &&
      participant.forceMuteVersion > (numberOrNull(forceMuteVersion) ?? 0)
    ) {
      throw new Denied('mute_superseded')
    }
    participant.forceMuteVersion = null
    room.changed()
    return { ok: true }
  },
}
