import { text } from '@/lib/language/translate'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { ParticipantOverride } from '../roster/corrections'
import type { PeopleListRow } from '../roster/PeopleListRow'
import { lowerHand } from './lowerHand'

export interface ActionOutcome {
  ok?: boolean
  error?: string
  reason?: string
  /** It was sent, and nobody knows whether it worked. */
  uncertain?: boolean
  /** The same press was on its way already. */
  duplicate?: boolean
}

type Send = (room: MeetingStateValue) => Promise<ActionOutcome>

/** Something that is done to one person. `People.run` carries it out. */
export interface ParticipantAction {
  /** What the row says meanwhile, in English. */
  label: string
  /** Sent one after the other; the first that fails ends the action. */
  sends: readonly Send[]
  correction?: ParticipantOverride
  /** A toast for an action that leaves no mark on the row. */
  success?: string
  /** The room client tells of a failure itself. */
  reportsItself?: true
  isHostTransfer?: true
}

const toAttendee = ({ id, role }: PeopleListRow, label: string): ParticipantAction => ({
  label,
  sends: [
    ...(role === 'admin' ? [((room) => room.emitCohostSet(id, false)) satisfies Send] : []),
    (room) => room.emitRoleAssign(id, 'attendee'),
  ],
  correction: { role: 'attendee' },
})

const toPresenter = ({ id }: PeopleListRow, label: string): ParticipantAction => ({
  label,
  sends: [(room) => room.emitRoleAssign(id, 'presenter')],
  correction: { role: 'presenter' },
})

/** Every action on a person, made for their row. */
export const PARTICIPANT_ACTIONS = {
  mute: ({ id, agoraUid }) => ({
    label: text('Muting'),
    sends: [(room) => room.emitForceMute(id, agoraUid)],
    correction: { unmuteRequested: false },
  }),
  requestUnmute({ id, agoraUid, isAudience }) {
    const grant: Send = (room) => room.emitGrantUnmute(id, agoraUid)
    if (!isAudience)
      return { label: text('Requesting unmute'), sends: [grant], correction: { unmuteRequested: true } }
    return {
      label: text('Inviting to speak'),
      sends: [grant, (room) => room.emitRoleAssign(id, 'presenter')],
      correction: { role: 'presenter', unmuteRequested: true },
    }
  },
  turnCameraOff: ({ id, agoraUid }) => ({
    label: text('Turning camera off'),
    sends: [(room) => room.emitCameraControl(id, 'force-off', agoraUid)],
    correction: { isCameraOn: false },
  }),
  requestCamera: ({ id, agoraUid }) => ({
    label: text('Requesting camera'),
    sends: [(room) => room.emitCameraControl(id, 'request-on', agoraUid)],
  }),
  makeHost: ({ id, agoraUid }) => ({
    label: text('Transferring host'),
    sends: [(room) => room.emitHostTransfer(id, agoraUid)],
    isHostTransfer: true,
  }),
  makeCohost: ({ id }) => ({
    label: text('Changing role'),
    sends: [(room) => room.emitCohostSet(id, true)],
    correction: { role: 'admin' },
  }),
  makePresenter: (row) => toPresenter(row, text('Changing role')),
  makeAttendee: (row) => toAttendee(row, text('Changing role')),
  moveToStage: (row) => toPresenter(row, text('Moving to stage')),
  removeFromStage: (row) => toAttendee(row, text('Removing from stage')),
  toggleSpotlight: ({ id, name, isSpotlighted }) => ({
    label: isSpotlighted ? text('Removing spotlight') : text('Spotlighting'),
    sends: [(room) => room.emitSpotlight(id, name, isSpotlighted ? 'unspotlight' : 'spotlight')],
  }),
  toggleLock: ({ id, controlsLocked }) => ({
    label: controlsLocked ? text('Unlocking controls') : text('Locking controls'),
    sends: [(room) => room.emitLockParticipant(id, !controlsLocked)],
    correction: { controlsLocked: !controlsLocked },
  }),
  toggleShadowBan: ({ id, name, isShadowBanned }) => ({
    label: isShadowBanned ? text('Removing shadow ban') : text('Shadow banning'),
    sends: [(room) => room.emitShadowBanParticipant(id, !isShadowBanned, name)],
  }),
  lowerHand: ({ id, raisedHandParticipantId }) => ({
    label: text('Lowering hand'),
    sends: [(room) => lowerHand(room, raisedHandParticipantId ?? id)],
    reportsItself: true,
  }),
  remove: ({ id, agoraUid }) => ({
    label: text('Removing'),
    sends: [(room) => room.emitKickParticipant(id, agoraUid)],
    correction: { isRemoved: true },
  }),
  ban: ({ id, agoraUid }) => ({
    label: text('Banning'),
    sends: [(room) => room.emitBanParticipant(id, agoraUid)],
    correction: { isRemoved: true },
  }),
} satisfies Record<string, (row: PeopleListRow) => ParticipantAction>

/** Stands in a report for the reason that nobody has given. */
export const NO_REASON = 'Reported from participant menu'

/** Tells those who run the room about somebody. */
export const reportAction = ({ id }: PeopleListRow, reason: string): ParticipantAction => ({
  label: text('Sending report'),
  sends: [(room) => room.emitReportParticipant(id, reason || NO_REASON)],
  success: text('Report sent'),
})

/** The room client shows the category at once, and takes it back when the room refuses it. */
export const categoryAction = ({ id }: PeopleListRow, category: string | null): ParticipantAction => ({
  label: text('Changing category'),
  sends: [(room) => room.emitCategoryAssign(id, category)],
  reportsItself: true,
})

export const renameAction = ({ id, agoraUid }: PeopleListRow, name: string): ParticipantAction => ({
  label: text('Renaming'),
  sends: [(room) => room.emitParticipantRename({ participantId: id, agoraUid }, name)],
})

/** Moves somebody into one of the open breakout rooms. */
export const breakoutAction = (
  { agoraUid, name, role }: PeopleListRow,
  roomId: string,
): ParticipantAction => ({
  label: text('Moving to breakout room'),
  sends: [
    async ({ emitBreakoutMoveParticipant, breakoutSession }) => {
      const startedAt = breakoutSession?.startedAt ?? undefined
      const answer = await emitBreakoutMoveParticipant({ odId: agoraUid, name, role }, roomId, startedAt)
      return typeof answer === 'boolean' ? { ok: answer } : answer
    },
  ],
})

/** Sends a presenter into the green room, or from there on stage. */
export const greenRoomAction = ({ id }: PeopleListRow, isBackstage: boolean): ParticipantAction => ({
  label: isBackstage ? text('Sending backstage') : text('Moving to stage'),
  sends: [(room) => room.emitGreenRoom(id, isBackstage)],
  reportsItself: true,
})
