/*
 * Sends what hosts do to people and to the room's controls. Actions on one person mostly go
 * through act or changeRole, which pass a label and an action name to pressOnPerson. Settings for
 * the whole room and changes to stored lists go through pressRoomControl, often with a function
 * that changes the local state. The state of an action on a person can be read back from the
 * store.
 */
import { idText } from '@protocol/fields'
import type { HostControlChanges } from '@protocol/room/records'
import { text } from '@/lib/language/text'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import type { PressName, PressOutcome } from '../../delivery/sendPressWithDelivery'
import { transferHostWithConfirmation } from '../../delivery/transferHostWithConfirmation'
import { toggleListMember } from '../../records/fields'
import type { RoomCore } from '../RoomCore'
import type { RoomState } from '../state/RoomState'
import { without } from '../state/without'
import { pressOnPerson, pressRoomControl, type PressPayload } from './presses'
import type { PeopleActions } from './RoomActions'

/** Sends one press for each control, because taking back a press takes back all of its changes. */
async function changeHostControls(room: RoomCore, changes: HostControlChanges): Promise<PressOutcome> {
  const names = Object.keys(changes) as (keyof HostControlChanges)[]
  const outcomes = await Promise.all(
    names.map((name) => {
      // One control is sent and changed per press. Changes to two controls make two presses with
      // two keys, so if one is refused the other can stand.
      const controls = { [name]: changes[name] }
      return pressRoomControl(
        room,
        'meeting-state:host-controls-update',
        { controls },
        { key: `press:${name}`, changes: { hostControls: (held) => ({ ...held, ...controls }) } },
      )
    }),
  )
  // Reports the first failure if there is one, otherwise the first outcome. An empty set of
  // changes sends nothing and counts as ok and unchanged.
  return outcomes.find(({ ok }) => !ok) ?? outcomes[0] ?? { ok: true, unchanged: true }
}

/**
 * Only these lists can be changed through listed, which expects a list of participant ids.
 */
type PeopleList = 'lockedParticipants' | 'greenRoomParticipants' | 'shadowBannedParticipants'

/** Shows a person on a list at once. */
const listed = (list: PeopleList, participantId: string, isListed: boolean) => ({
  // The change is a function of the held list and not a finished list, so it builds on whatever
  // the list contains when it is run.
  [list]: (held: RoomState[PeopleList]) => toggleListMember(held, participantId, isListed) as string[],
})

export function createPeopleActions(room: RoomCore): PeopleActions {
  const { socket, store, inputs } = room
  const { meetingId } = inputs
  // An empty, null or zero uid is left out, so named('p1', 0) gives only the participantId.
  const named = (participantId: string, agoraUid: string | number | null | undefined) => ({
    participantId,
    ...(agoraUid ? { agoraUid } : {}),
  })
  // The id is given here for the press and again inside the payload for the server. Both must name
  // the same person.
  const act = <Name extends PressName>(
    participantId: string,
    action: string,
    label: string,
    event: Name,
    payload: PressPayload<Name>,
  ) => pressOnPerson(room, participantId, { action, label }, event, payload)
  const changeRole = <Name extends PressName>(
    participantId: string,
    roleButton: string,
    event: Name,
    payload: PressPayload<Name>,
  ) => {
    // Both ways of changing a role use the same action name, so they count as one kind of action
    // on the person. roleButton tells which button was pressed.
    const shown = { action: 'role', label: text('Changing role'), roleButton }
    return pressOnPerson(room, participantId, shown, event, payload)
  }

  return {
    emitHostControlsUpdate: (changes) => changeHostControls(room, changes),
    // Uses the same key that changeHostControls builds for muteAttendees, so both routes name the
    // same control. The expected version is sent beside the controls and is not stored among them.
    emitSetMuteAttendees: (muteAttendees, expectedMuteAttendeesVersion) =>
      pressRoomControl(
        room,
        'meeting-state:host-controls-update',
        { controls: { muteAttendees }, expectedMuteAttendeesVersion },
        {
          key: 'press:muteAttendees',
          changes: { hostControls: (held) => ({ ...held, muteAttendees }) },
        },
      ),
    emitKickParticipant: (id, uid) =>
      act(id, 'remove', text('Removing'), 'meeting-state:kick', named(id, uid)),
    emitBanParticipant: (id, uid) => act(id, 'ban', text('Banning'), 'meeting-state:ban', named(id, uid)),
    emitReportParticipant: (participantId, reason) =>
      act(participantId, 'report', text('Sending report'), 'meeting-state:report', { participantId, reason }),
    emitForceMute: (id, uid) => act(id, 'mute', text('Muting'), 'meeting-state:force-mute', named(id, uid)),
    // No local change is passed here, so this call does not itself mark anyone as muted.
    emitForceMuteAll: () => pressRoomControl(room, 'meeting-state:force-mute-all', {}),
    emitForceMuteAttendees: ({ presentersToo = false } = {}) =>
      pressRoomControl(room, 'meeting-state:force-mute-attendees', { presentersToo }),
    emitGrantUnmute: (id, uid) =>
      act(id, 'unmute-request', text('Requesting unmute'), 'meeting-state:grant-unmute', named(id, uid)),
    emitGrantUnmuteAll: () => pressRoomControl(room, 'meeting-state:grant-unmute-all', {}),
    emitForceDisableAllCameras: () => pressRoomControl(room, 'meeting-state:cameras-off-all', {}),
    emitForceEnableAllCameras: () => pressRoomControl(room, 'meeting-state:cameras-on-all', {}),
    emitCameraControl(id, action, uid) {
      // Anything other than 'request-on' is shown as turning the camera off, while the action
      // itself is sent as given. A new kind of action would need its own label here.
      const [kind, label] =
        action === 'request-on'
          ? ['camera-request', text('Requesting camera')]
          : ['camera-off', text('Turning camera off')]
      return act(id, kind, label, 'meeting-state:camera-control', { ...named(id, uid), action })
    },
    emitSpotlight(participantId, name, action) {
      const label = action === 'spotlight' ? text('Spotlighting') : text('Removing spotlight')
      return act(participantId, 'spotlight', label, 'meeting-state:spotlight', {
        participantId,
        name,
        action,
      })
    },
    // Unlike the lock and the shadow ban, this has no label for the person. It changes the local
    // list instead, under a key of its own for each participant.
    emitGreenRoom: (participantId, inGreenRoom) =>
      pressRoomControl(
        room,
        'meeting-state:green-room',
        { participantId, inGreenRoom },
        {
          key: `green-room:${participantId}`,
          changes: listed('greenRoomParticipants', participantId, inGreenRoom),
        },
      ),
    emitLockParticipant(participantId, locked) {
      const label = locked ? text('Locking controls') : text('Unlocking controls')
      return act(participantId, 'lock', label, 'meeting-state:participant-lock', { participantId, locked })
    },
    emitShadowBanParticipant(participantId, banned) {
      const label = banned ? text('Shadow banning') : text('Removing shadow ban')
      return act(participantId, 'shadow-ban', label, 'meeting-state:shadow-ban', { participantId, banned })
    },
    // The flag is turned into the role button to show: true gives 'admin' and false gives
    // 'attendee'. The server still receives the flag.
    emitCohostSet: (participantId, isCohost) =>
      changeRole(participantId, isCohost ? 'admin' : 'attendee', 'meeting-state:cohost-set', {
        participantId,
        isCohost,
      }),
    emitRoleAssign: (participantId, role) =>
      changeRole(participantId, role, 'meeting-state:role-assign', { participantId, role }),
    // The host is passed as a function that reads the store when called, so the confirmation can
    // notice a host who changed after the request went out.
    emitHostTransfer: (participantId, agoraUid) =>
      transferHostWithConfirmation(
        socket,
        meetingId,
        participantId,
        agoraUid,
        undefined,
        () => store.get().snapshot.hostId,
      ),
    emitParticipantRename: ({ participantId, agoraUid }, name) =>
      act(participantId, 'rename', text('Renaming'), 'meeting-state:participant-rename', {
        ...named(participantId, agoraUid),
        name,
      }),
    emitCategoryAssign: (participantId, category) =>
      pressRoomControl(
        room,
        'meeting-state:category-assign',
        { participantId, category },
        {
          key: `category:${participantId}`,
          changes: {
            // Null takes the person out of the record instead of storing null. With p1 held as
            // 'a', null leaves no entry for p1, while 'b' replaces it.
            categoryAssignments: (held) =>
              category === null ? without(held, participantId) : { ...held, [participantId]: category },
          },
        },
      ),
    getParticipantActionState(participantId, agoraUid) {
      const { participantActions, snapshot } = store.get()
      // An action may be stored under another id than the one the caller holds. If the given id
      // has none, the participant id that the snapshot knows for this uid is tried, and null means
      // neither has one.
      const known = snapshot.participants[idText(agoraUid)]?.participantId
      return participantActions[idText(participantId)] ?? participantActions[idText(known)] ?? null
    },
    async requestMeetingGuests() {
      const answer = await emitRoomRequest(socket, 'meeting-state:meeting-guests', { meetingId })
      // A failed request and an answer without guests both give null, so callers cannot tell them
      // apart.
      return 'guests' in answer ? (answer.guests ?? null) : null
    },
  }
}
