/*
 * Puts a contract launch on a stage of a live room, keeps everybody's view of it in step with one
 * leader, and reports who has signed. The handlers find the caller's stage, check their rights,
 * change that stage's `contractShare` and tell the room, naming the stage's scope. A share begins
 * with a stored launch of the running session, and later positions are merged into it. Signers are
 * read anew from the stored copies, and the list is cut down for people who don't run the room.
 */
import { isContractExpired } from '@protocol/contracts/expiry'
import { contractMarksIdOf, type ContractShareView, type UnsignedLaunch } from '@protocol/contracts/live'
import { type AnyRecord, numberOf, textOf } from '@protocol/fields'
import { clamp } from '@/lib/numbers'
import { liveOf } from '../../live/live'
import { companySince } from '../../live/people/companies'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { maySend } from '../../live/rooms/rights'
import { runsRoom, runsRoomByAccount } from '../../live/rooms/roles'
import { type RoomState, type Stage, stageOf } from '../../live/rooms/roomState'
import { Denied, notThere } from '../../live/socket/denied'
import { type Handlers, needManager, type RoomCaller, shortText } from '../../live/socket/roomCaller'
import type { IsFormer } from '../../live/stage/clearForNextGuest'
import { needStage } from '../../live/stage/needStage'
import type { Platform } from '../../platform'
import { hasSigned } from '../copies/copyLife'
import { COPIES } from '../copies/copyRecord'
import { findLaunch, findOwnParty, scopeOf, signersOf } from './launches'

/**
 * A stage with its key in the room's state. The key is empty for the main stage and goes out with
 * each change as `_stageScope`.
 */
interface OnStage {
  scope: string
  stage: Stage
}

/** The caller's view of a launch. By sending it, the caller becomes the leader. */
const viewOf = (
  { id, participant, live }: RoomCaller,
  groupId: string,
  position: AnyRecord,
): ContractShareView => ({
  groupId,
  page: Math.trunc(clamp(numberOf(position.page), 0, 999)),
  offset: clamp(numberOf(position.offset), 0, 1),
  zoom: clamp(numberOf(position.zoom, 1), 0.25, 4),
  at: live.platform.clock.now(),
  leaderName: participant.person.name,
  leaderParticipantId: id,
})

/**
 * Drawings made on the contract go as soon as another group, or nothing, takes its place. Starting
 * the same group again keeps them, and drawings on anything else stay untouched.
 */
function setShare(room: LiveRoom, { scope, stage }: OnStage, contractShare: AnyRecord | null) {
  const before = textOf(stage.contractShare?.groupId)
  if (before !== contractShare?.groupId && stage.annotation.shareId === contractMarksIdOf(before)) {
    stage.annotation = { shareId: null, strokes: [] }
    room.tell('meeting-state:annotation-clear', { _stageScope: scope })
  }
  stage.contractShare = contractShare
  room.tell('meeting-state:contract-share-changed', { contractShare, _stageScope: scope })
}

function start(caller: RoomCaller, on: OnStage, groupId: string, request: AnyRecord) {
  const launch = findLaunch(caller.live.platform, caller, groupId)
  if (!launch) throw new Denied('invalid_group')
  // The doctor would read the copy of the patient before, and sign it along with the next one's.
  if (caller.room.isForPatients() && Date.parse(launch.createdAt) < companySince(caller.room))
    throw new Denied('former_patient')
  // Starting the group that is already on stage keeps its position: from page 3 it goes on at page
  // 3, unless `resetPosition` is true. For another group, the request gives the position.
  const shown = on.stage.contractShare
  const position = shown?.groupId === groupId && request.resetPosition !== true ? shown : request
  setShare(caller.room, on, {
    ...viewOf(caller, groupId, position),
    sessionId: launch.sessionId,
    title: launch.title,
    sharedAt: caller.live.platform.clock.now(),
  })
}

/** Takes launches for earlier guests off the stage: their title and terms may name these guests. */
export function endFormerShares({ records }: Platform, room: LiveRoom, isFormer: IsFormer) {
  for (const [scope, stage] of Object.entries(room.state?.stages ?? {})) {
    if (!stage.contractShare) continue
    // Copies that the host has deleted count here too, as the title on stage may still name their
    // receivers.
    const copies = records.of(COPIES).list({ groupId: textOf(stage.contractShare.groupId) })
    const receivers = copies.flatMap(({ parties }) => parties.filter(({ participantId }) => participantId))
    // One receiver who isn't a former guest keeps the share on stage. Without any receivers
    // `every` is true, so the share ends then as well.
    if (receivers.every(({ participantId }) => isFormer(participantId ?? '')))
      setShare(room, { scope, stage }, null)
  }
}

/**
 * Merging keeps `title`, `sessionId` and `sharedAt` as `start` set them. Only the view is sent,
 * since the room already has the rest.
 */
function lead(caller: RoomCaller, { scope, stage }: OnStage, groupId: string, position: AnyRecord) {
  const view = viewOf(caller, groupId, position)
  stage.contractShare = { ...stage.contractShare, ...view }
  caller.room.tell('meeting-state:contract-share-view', { ...view, _stageScope: scope })
}

/**
 * The launches that guests can sign only while the session runs. Once it is over they would need a
 * link, and nobody knows an address of theirs.
 */
function listUnsigned(caller: RoomCaller): UnsignedLaunch[] {
  const { live, room, state } = caller
  const { records, clock } = live.platform
  const copies = records.of(COPIES).list({ sessionId: state.sessionId, roomId: room.key, isDeleted: false })
  const unsigned = new Map<string, string[]>()
  // Grouped by title, not by launch: two launches of "NDA" with one unsigned guest each give a
  // single entry with two names.
  for (const copy of copies) {
    // Somebody with an address, whether they left it or it is known otherwise, can get a link
    // later and so is passed over.
    const signer = copy.parties.find(
      ({ participantId, email, knownEmail, roleId }) =>
        participantId && !email && !knownEmail && !hasSigned(copy, roleId),
    )
    const participantId = signer?.participantId ?? ''
    const participant = room.participantOf(participantId)
    if (!participant || isContractExpired(copy.expiresAt, clock.now())) continue
    // A participant in the room isn't proof enough: `findOwnParty` compares the persons behind the
    // pages, and it must arrive at this same party.
    if (findOwnParty(copy, state, participantId) === signer)
      unsigned.set(copy.title, [...(unsigned.get(copy.title) ?? []), participant.person.name ?? ''])
  }
  return [...unsigned].map(([title, names]) => ({ title, names }))
}

/**
 * Who has signed, as far as others see them on stage, where their pictures are marked. The people in
 * an audience don't know each other.
 */
const signersOnStage = (state: RoomState, signerIds: string[]) => signerIds.filter((id) => maySend(state, id))

/** A launch on a stage: those who run the room share and stop it, and one of them leads everybody's view. */
export const contractShareHandlers: Handlers = {
  'meeting-state:contract-share': (request, caller) => {
    const on = needStage(caller, request)
    const groupId = shortText(request.groupId, 64)
    const isShown = on.stage.contractShare?.groupId === groupId
    // Answered before `needManager`, because guests' pages may ask this too.
    if (request.action === 'access')
      return { ok: isShown, canStop: runsRoom(caller.state, caller.participant) }
    needManager(caller)
    // A `sync` for a group that is no longer on stage ends in `notThere`, like an unknown action,
    // so it can't bring an old contract back.
    if (request.action === 'start') start(caller, on, groupId, request)
    else if (request.action === 'stop') {
      // A late stop must not take the next contract off the stage.
      if (isShown || !groupId) setShare(caller.room, on, null)
    } else if (request.action === 'sync' && isShown) lead(caller, on, groupId, request)
    else throw notThere()
    return { ok: true }
  },

  'meeting-state:contract-share-view': (position, caller) => {
    const { state, participant, id } = caller
    const scope = scopeOf(state, participant)
    const stage = stageOf(state, scope)
    const share = stage.contractShare
    // While the share names a leader, only that participant's positions count; others are dropped
    // without an answer. Somebody else who runs the room takes the lead with `start` or `sync`.
    const mayLead = runsRoom(state, participant) && (share?.leaderParticipantId ?? id) === id
    if (share && mayLead && share.groupId === position.groupId)
      lead(caller, { scope, stage }, position.groupId, { ...position })
  },

  'meeting-state:contracts-unsigned': (_, caller) => {
    needManager(caller)
    // Those who run the room, but not by their account, get an empty list and no refusal.
    return {
      ok: true,
      unsigned: runsRoomByAccount(caller.state, caller.participant) ? listUnsigned(caller) : [],
    }
  },

  'meeting-state:contract-signers': ({ groupId }, caller) => {
    const { platform } = caller.live
    const { state, participant } = caller
    // An unknown group has no signers; it is not an error.
    const launch = findLaunch(platform, caller, shortText(groupId, 64))
    const signerIds = launch ? signersOf(platform, state, launch.groupId) : []
    return { participantIds: runsRoom(state, participant) ? signerIds : signersOnStage(state, signerIds) }
  },
}

/** Tells a room whenever one of its copies changes, by whichever road. */
export function tellRoomsOfContracts(platform: Platform) {
  platform.events.on('contract.changed', ({ data }) => {
    const groupId = textOf(data.groupId)
    const room = data.sessionId ? liveOf(platform).rooms.byId(textOf(data.roomId)) : null
    const state = room?.state
    // Drops news about a session that has ended when the room has since begun another one.
    if (!room || !state || state.sessionId !== data.sessionId) return
    room.tell('meeting-state:contracts-changed', { sessionId: state.sessionId, copyId: textOf(data.copyId) })
    // The list of signers is worked out only while some stage shows this launch. It then goes out
    // twice under one name: whole to managers, and without silent audience members to the others.
    if (!Object.values(state.stages).some(({ contractShare }) => contractShare?.groupId === groupId)) return
    const signerIds = signersOf(platform, state, groupId)
    const name = 'meeting-state:contract-signers-changed'
    room.tell(name, { groupId, participantIds: signerIds }, { to: 'managers' })
    room.tell(name, { groupId, participantIds: signersOnStage(state, signerIds) }, { to: 'others' })
  })
}
