import { type AnyRecord, numberOf, numberOrNull, recordOf } from '@protocol/fields'
import { DEFAULT_HOST_CONTROLS, type HostControlChanges } from '@protocol/room/records'
import { canPresentRole } from '@protocol/roles'
import { assistantOf } from '../assistant/RoomAssistant'
import { managesDoor } from '../clinic/visitDoor'
import { forgetAbsentGuests } from '../doors/forgetAbsentGuests'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { areControlsLocked, maySend } from '../rooms/rights'
import { roleOf } from '../rooms/roles'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { type Handlers, needHost, needManager, type Seat } from '../socket/seat'
import { speechOf } from '../speech/speech'
import { endForbiddenShares } from '../stage/screenShares'
import { reviewWaitingRoom } from '../waiting-room/reviewWaitingRoom'
import { letUnmute, muteReason, muteUntilLifted } from './forceMutes'
import { needStageAccess } from './stageRights'

const CONTROLS = [
  ...(Object.keys(DEFAULT_HOST_CONTROLS) as (keyof HostControlChanges)[]),
  'muteAttendees',
  'camerasOff',
  'transcriptionOff',
  'peopleListHidden',
  'recordingOff',
  'recordingByHostOnly',
] as const
/** What a host keeps from the co-hosts. */
const OF_HOST: readonly string[] = ['recordingOff', 'recordingByHostOnly']
const OF_WAITING_ROOM: readonly string[] = ['waitingRoomEnabled', 'autoAdmitRegistered', 'meetingLocked']

/** The controls among what was sent that are known and differ from what holds. */
function changesIn({ state }: Seat, controls: unknown): HostControlChanges {
  // Transcription that is off stays off for the session.
  const sent = {
    ...recordOf(controls),
    ...(state.hostControls.transcriptionOff && { transcriptionOff: true }),
  } as AnyRecord
  const switched = CONTROLS.filter(
    (name) => typeof sent[name] === 'boolean' && sent[name] !== (state.hostControls[name] ?? false),
  )
  const places = Math.floor(numberOf(sent.maxParticipants))
  return {
    ...Object.fromEntries(switched.map((name) => [name, sent[name]])),
    ...(places > 0 && places !== state.hostControls.maxParticipants && { maxParticipants: places }),
  }
}

/** Applies controls, marks the new copy as the newest, and tells everybody. */
function applyControls(
  { live, room, state }: Pick<Seat, 'live' | 'room' | 'state'>,
  changes: HostControlChanges,
) {
  const { hostControls: before } = state
  const isAboutWaiting = Object.keys(changes).some((name) => OF_WAITING_ROOM.includes(name))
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
  if (changes.transcriptionOff) {
    speechOf(live.platform).agentOf(room, state).stop()
    assistantOf(live.platform, room).presence.publishState()
  }
  if (isAboutWaiting) {
    forgetAbsentGuests(live, room)
    reviewWaitingRoom(live, room)
  }
  room.changed()
}

/** What a host changes from within the room. */
export function changeControls(seat: Seat, changes: HostControlChanges, { presentersToo = false } = {}) {
  const { state, room, place } = seat
  if (changes.muteAll) {
    state.mutedAllBy = seat.id
    muteUntilLifted(state, othersIn(seat))
  }
  if (changes.camerasOff) for (const other of room.places.values()) other.mayShowCamera = false
  applyControls(seat, changes)
  if (changes.muteAll) {
    const { muteAllVersion = 0 } = state.hostControls
    const notice = { muteAllVersion, senderName: place.person.name }
    room.tell('meeting-state:force-mute-all', notice, { except: place })
  }
  if (changes.muteAttendees) muteAttendees(seat, presentersToo)
}

/**
 * The waiting room was switched on in the settings of the room or its event, perhaps because strangers have come: it holds
 * for the running session, too. Switched off, it stays as the hosts there have it.
 */
export function shutDoor(live: Live, isMeant: (room: LiveRoom) => boolean) {
  for (const room of live.rooms.all().filter(isMeant)) {
    const { state } = room
    if (state && !state.hostControls.waitingRoomEnabled)
      applyControls({ live, room, state }, { waitingRoomEnabled: true })
  }
}

/** Changes the running sessions that are meant, as their own hosts could. */
export function changeRunning(live: Live, isMeant: (room: LiveRoom) => boolean, changes: HostControlChanges) {
  for (const room of live.rooms.all().filter(isMeant))
    if (room.state) applyControls({ live, room, state: room.state }, changes)
}

const count = (version: number | undefined, hasChanged: boolean | undefined) =>
  (version ?? 0) + Number(hasChanged === true)

const othersIn = ({ room, place }: Seat) => [...room.places.values()].filter((other) => other !== place)

function muteAttendees(seat: Seat, presentersToo: boolean) {
  const { room, state, place } = seat
  const meant = [...room.places.values()].filter(({ person }) => {
    const role = roleOf(state, person.participantId)
    return !canPresentRole(role) || (presentersToo && role === 'presenter')
  })
  const forceMuteVersion = muteUntilLifted(state, meant)
  const { muteAllVersion = 0 } = state.hostControls
  room.tell(
    'meeting-state:force-mute-attendees',
    { forceMuteVersion, muteAllVersion, presentersToo },
    { except: place },
  )
  room.changed()
}

function needDoorkeeper({ live, room, place: { standing } }: Seat) {
  const record = live.rooms.find(room.id)?.record
  if (record && !managesDoor(record, { standing, runsRoom: true })) throw notAllowed()
}

const needTarget = (seat: Seat, person: { participantId?: unknown; agoraUid?: unknown }) => {
  needManager(seat)
  const target = seat.room.find(person)
  if (!target) throw notThere()
  const { participantId: targetParticipantId, agoraUid: targetAgoraUid } = target.person
  return { target, named: { targetParticipantId, targetAgoraUid, senderName: seat.place.person.name } }
}

/** The settings of the room, and everybody's microphone and camera as far as hosts decide on them. */
export const controlHandlers: Handlers = {
  'meeting-state:host-controls-update': ({ controls, expectedMuteAttendeesVersion }, seat) => {
    needManager(seat)
    const { muteAttendeesVersion = 0 } = seat.state.hostControls
    if (expectedMuteAttendeesVersion !== undefined && expectedMuteAttendeesVersion !== muteAttendeesVersion) {
      throw new Denied('superseded', 'Another host has just changed this.')
    }
    const changes = changesIn(seat, controls)
    if (Object.keys(changes).length === 0) return { ok: true, unchanged: true }
    const isAbout = (names: readonly string[]) => Object.keys(changes).some((name) => names.includes(name))
    if (isAbout(OF_HOST)) needHost(seat)
    if (isAbout(OF_WAITING_ROOM)) needDoorkeeper(seat)
    changeControls(seat, changes)
    return { ok: true }
  },

  'meeting-state:force-mute': (person, seat) => {
    const { target, named } = needTarget(seat, person)
    const forceMuteVersion = muteUntilLifted(seat.state, [target])
    const notice = { ...named, forceMuteVersion, ...muteReason(seat.state, target) }
    seat.room.tellOne(target, 'meeting-state:force-muted', notice)
    seat.room.changed()
    return { ok: true }
  },

  'meeting-state:force-mute-all': (_, seat) => {
    needManager(seat)
    changeControls(seat, { muteAll: true })
    return { ok: true }
  },

  'meeting-state:force-mute-attendees': ({ presentersToo }, seat) => {
    needManager(seat)
    // They stay muted until a host allows their microphones again: that is the rule which all hosts see.
    if (seat.state.hostControls.muteAttendees) muteAttendees(seat, presentersToo === true)
    else changeControls(seat, { muteAttendees: true }, { presentersToo: presentersToo === true })
    return { ok: true }
  },

  'meeting-state:grant-unmute': (person, seat) => {
    const { target, named } = needTarget(seat, person)
    const { participantId } = target.person
    if (!maySend(seat.state, participantId)) needStageAccess(seat, participantId)
    letUnmute([target])
    seat.room.tellOne(target, 'meeting-state:unmute-granted', named)
    seat.room.changed()
    return { ok: true }
  },

  'meeting-state:grant-unmute-all': (_, seat) => {
    needManager(seat)
    const { room, state, place } = seat
    letUnmute(room.places.values())
    const { muteAll, muteAttendees: keepsMuted } = state.hostControls
    if (muteAll || keepsMuted)
      changeControls(seat, { muteAll: false, ...(keepsMuted && { muteAttendees: false }) })
    room.tell('meeting-state:unmute-granted-all', { senderName: place.person.name }, { except: place })
    room.changed()
    return { ok: true }
  },

  'meeting-state:camera-control': ({ action, ...person }, seat) => {
    const { target, named } = needTarget(seat, person)
    if (action !== 'force-off' && action !== 'request-on') throw new Denied('invalid')
    // Nothing waits for them: they would come back with the camera as it was.
    if (!target.socket) throw new Denied('disconnected', 'They are reconnecting. Try again in a moment.')
    target.mayShowCamera = action === 'request-on'
    target.isCameraHeld = action === 'force-off'
    seat.room.tellOne(target, 'meeting-state:camera-control', { ...named, action })
    seat.room.changed()
    return { ok: true }
  },

  'meeting-state:cameras-off-all': (_, seat) => {
    needManager(seat)
    const { room, place } = seat
    changeControls(seat, { camerasOff: true })
    room.tell('meeting-state:cameras-off-all', { senderName: place.person.name }, { except: place })
    return { ok: true }
  },

  'meeting-state:cameras-on-all': (_, seat) => {
    needManager(seat)
    const { room, place, state } = seat
    if (state.hostControls.camerasOff) changeControls(seat, { camerasOff: false })
    room.tell('meeting-state:cameras-on-all', { senderName: place.person.name }, { except: place })
    return { ok: true }
  },

  'meeting-state:self-unmuted': ({ forceMuteVersion }, { state, place, room }) => {
    const isHeld = muteReason(state, place).reason !== undefined && !place.mayUnmute
    if (isHeld || areControlsLocked(state, place)) throw new Denied('host_microphone_locked')
    if (place.forceMuteVersion !== null && place.forceMuteVersion > (numberOrNull(forceMuteVersion) ?? 0)) {
      throw new Denied('mute_superseded')
    }
    place.forceMuteVersion = null
    room.changed()
    return { ok: true }
  },
}
