import type { HostControlChanges } from '@protocol/room/records'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import type { PressOutcome } from '../../delivery/sendPressWithDelivery'
import { transferHostWithConfirmation } from '../../delivery/transferHostWithConfirmation'
import { idText, toggleListMember } from '../../records/fields'
import type { Room } from '../Room'
import type { RoomState } from '../state/RoomState'
import { without } from '../state/without'
import { pressOnPerson, pressRoomControl } from './presses'
import type { PeopleActions } from './RoomActions'

/** One press for each control: a later press of one must not take back an earlier one of another. */
async function changeHostControls(room: Room, changes: HostControlChanges): Promise<PressOutcome> {
  const names = Object.keys(changes) as (keyof HostControlChanges)[]
  const outcomes = await Promise.all(
    names.map((name) => {
      const controls = { [name]: changes[name] }
      return pressRoomControl(
        room,
        'meeting-state:host-controls-update',
        { controls },
        { key: `press:${name}`, changes: { hostControls: (held) => ({ ...held, ...controls }) } },
      )
    }),
  )
  return outcomes.find(({ ok }) => !ok) ?? outcomes[0] ?? { ok: true, unchanged: true }
}

type PeopleList = 'lockedParticipants' | 'greenRoomParticipants' | 'shadowBannedParticipants'

/** Shows a person on a list at once. */
const listed = (list: PeopleList, participantId: string, isListed: boolean) => ({
  [list]: (held: RoomState[PeopleList]) => toggleListMember(held, participantId, isListed) as string[],
})

export function createPeopleActions(room: Room): PeopleActions {
  const { socket, store, inputs } = room
  const { meetingId } = inputs
  const named = (participantId: string, agoraUid: string | number | null | undefined) => ({
    participantId,
    ...(agoraUid ? { agoraUid } : {}),
  })

  return {
    emitHostControlsUpdate: (changes) => changeHostControls(room, changes),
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
    emitKickParticipant: (id, uid) => pressOnPerson(room, 'remove', id, 'meeting-state:kick', named(id, uid)),
    emitBanParticipant: (id, uid) => pressOnPerson(room, 'ban', id, 'meeting-state:ban', named(id, uid)),
    emitReportParticipant: (participantId, reason) =>
      pressOnPerson(room, 'report', participantId, 'meeting-state:report', { participantId, reason }),
    emitForceMute: (id, uid) => pressOnPerson(room, 'mute', id, 'meeting-state:force-mute', named(id, uid)),
    emitForceMuteAll: () => pressRoomControl(room, 'meeting-state:force-mute-all', {}),
    emitForceMuteAttendees: ({ presentersToo = false } = {}) =>
      pressRoomControl(room, 'meeting-state:force-mute-attendees', { presentersToo }),
    emitGrantUnmute: (id, uid) =>
      pressOnPerson(room, 'unmute-request', id, 'meeting-state:grant-unmute', named(id, uid)),
    emitGrantUnmuteAll: () => pressRoomControl(room, 'meeting-state:grant-unmute-all', {}),
    emitForceDisableAllCameras: () => pressRoomControl(room, 'meeting-state:cameras-off-all', {}),
    emitForceEnableAllCameras: () => pressRoomControl(room, 'meeting-state:cameras-on-all', {}),
    emitCameraControl: (id, action, uid) =>
      pressOnPerson(room, 'camera', id, 'meeting-state:camera-control', { ...named(id, uid), action }),
    emitSpotlight: (participantId, name, action) =>
      pressOnPerson(room, 'spotlight', participantId, 'meeting-state:spotlight', {
        participantId,
        name,
        action,
      }),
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
    emitLockParticipant: (participantId, locked) =>
      pressOnPerson(room, 'lock', participantId, 'meeting-state:participant-lock', { participantId, locked }),
    emitShadowBanParticipant: (participantId, banned) =>
      pressOnPerson(room, 'shadow-ban', participantId, 'meeting-state:shadow-ban', { participantId, banned }),
    emitCohostSet: (participantId, isCohost) =>
      pressOnPerson(room, 'role', participantId, 'meeting-state:cohost-set', { participantId, isCohost }),
    emitRoleAssign: (participantId, role) =>
      pressOnPerson(room, 'role', participantId, 'meeting-state:role-assign', { participantId, role }),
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
      pressOnPerson(room, 'rename', participantId, 'meeting-state:participant-rename', {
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
            categoryAssignments: (held) =>
              category === null ? without(held, participantId) : { ...held, [participantId]: category },
          },
        },
      ),
    getParticipantActionState(participantId, agoraUid) {
      const { participantActions, snapshot } = store.get()
      const known = snapshot.participants[idText(agoraUid)]?.participantId
      return participantActions[idText(participantId)] ?? participantActions[idText(known)] ?? null
    },
    async requestMeetingGuests() {
      const answer = await emitRoomRequest(socket, 'meeting-state:meeting-guests', { meetingId })
      return 'guests' in answer ? (answer.guests ?? null) : null
    },
  }
}
