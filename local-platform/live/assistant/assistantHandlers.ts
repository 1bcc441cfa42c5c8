/*
 * Takes the requests people in a room make of the assistant, tells pages where she stands, and
 * passes her the room's speech, chat and session events. `assistantOf` gives the state they share
 * for a room: `presence` holds the current visit and its workspace, `goAheads` the request that
 * waits for a host's decision. Handlers refuse by throwing, after checking the caller's rights
 * and, where they need one, the visit. `oxa:sync` instead answers through the page's callback, so
 * there a refusal is turned into an answer.
 */
import type { Socket } from 'socket.io'
import { choiceOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { OXA_PARTICIPANT_ID, type OxaSyncResult } from '@protocol/oxa/live'
import type { OxaWorkspace } from '@protocol/oxa/workspace'
import { applyWorkspaceEdit } from '@protocol/oxa/workspaceEdits'
import { isViewerId } from '@protocol/room/viewers'
import { text } from '@/lib/language/text'
import { normalizeTimeZone } from '@/lib/time/timeZones'
import { changeEndedVisit, isAutoJoinOn } from '../../assistant/oxaSessions'
import { viewerSeatOf } from '../audience/viewerSocket'
import { chatRefusal } from '../chat/chatHandlers'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { waitsForStream } from '../rooms/rights'
import { runsRoom, runsRoomByAccount } from '../rooms/roles'
import type { KeptMessage } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import type { Handlers, RoomCaller } from '../socket/roomCaller'
import { callerOf } from '../socket/roomSocket'
import { speechOf } from '../speech/speech'
import { OXA_MENTION, requestIn } from './oxaChat'
import { canCommand, forAudience } from './oxaPresence'
import { assistantOf } from './RoomAssistant'

/** Her screens read the reason from `code` or from `error`. */
const refusal = (reason: string, message?: string) => new Denied(reason, reason, { message })

/** `shownId` is the visit that the caller's page shows: what was written in an earlier guest's isn't for the next one. */
function needVisit({ live, room }: RoomCaller, shownId?: unknown) {
  const assistant = assistantOf(live.platform, room)
  const { visit } = assistant.presence
  if (!visit) throw refusal('oxa_left', text('Oxa has left the room.'))
  // An id is compared only if the page sent one; without it the request applies to the current
  // visit. If a page still shows visit A while B is running, it gets `other_visit`.
  if (shownId && shownId !== visit.id) throw refusal('other_visit')
  return { assistant, visit }
}

/**
 * Throws instead of returning false, so a handler must call it before it changes anything.
 */
function needHost({ state, participant }: RoomCaller) {
  if (!runsRoom(state, participant))
    throw refusal('not_allowed', text('Only the host or a co-host can decide this.'))
}

function setPaused(caller: RoomCaller, isPaused: boolean) {
  needHost(caller)
  const { assistant } = needVisit(caller)
  // Pausing withdraws what waits for a decision, so no host can confirm it during the pause.
  // Resuming needs the speech agent started for the room again.
  if (isPaused) assistant.goAheads.withdraw('cancelled')
  else speechOf(caller.live.platform).startAgent(caller.room)
  assistant.presence.setPaused(isPaused)
  return { ok: true }
}

function editWorkspace(
  before: OxaWorkspace,
  edit: { op: unknown; args: unknown },
  { live, room, participant, id }: RoomCaller,
): OxaWorkspace {
  // Each edit sends the whole workspace to everybody, so edits are limited.
  if (!room.reactionLimit.allow(participant.personKey)) throw refusal('throttled')
  const { clock, records } = live.platform
  const editor = { id, name: participant.person.name, now: clock.now(), newId: () => records.nextId() }
  // The limit above is asked before the edit is tried, so edits refused here have gone through it
  // too.
  const result = applyWorkspaceEdit(before, edit, editor)
  if (!result.ok) throw refusal(result.error)
  return result.workspace
}

/** What people in a room ask of the assistant. */
export const assistantHandlers: Handlers = {
  'oxa:invite': (_, caller) => {
    if (!caller.state.oxa) throw refusal('disabled')
    needHost(caller)
    assistantOf(caller.live.platform, caller.room).presence.join(caller.participant.person.name)
    return { ok: true }
  },

  'oxa:dismiss': (_, caller) => {
    needHost(caller)
    assistantOf(caller.live.platform, caller.room).leave('dismissed')
    return { ok: true }
  },

  'oxa:pause': (_, caller) => setPaused(caller, true),
  'oxa:resume': (_, caller) => setPaused(caller, false),

  'oxa:hearing': (_, { live, room, state, id }) => {
    // Someone who may not command her is passed over silently here, without a refusal.
    if (canCommand(state, id)) assistantOf(live.platform, room).presence.listen()
  },

  'oxa:command': (payload, caller) => {
    const { state, room, id, participant } = caller
    const { assistant } = needVisit(caller, payload.oxaSessionId)
    // A text that is only the mention ends up empty and is refused below.
    const words = trimmedTextOf(payload.text).replace(OXA_MENTION, '')
    // The chat's own rules are asked only of people who may command her. A missing right wins over
    // missing words: empty text from someone without it gives `not_allowed`, and from someone with
    // it and no chat refusal, `empty`.
    const reason = canCommand(state, id) ? chatRefusal(state, id) : 'not_allowed'
    if (reason || !words) throw refusal(reason ?? 'empty')
    // The answer goes into the chat, so the request counts like a message there.
    if (!room.chatLimit.allow(participant.personKey)) throw refusal('throttled')
    assistant.request({ participant, words, source: 'pill' })
    return { ok: true }
  },

  'oxa:confirm': (payload, caller) => {
    needHost(caller)
    // Anything but the two words becomes null and is refused as `invalid`, so a malformed answer
    // can't count as a decision.
    const decision = choiceOf(payload.decision, ['confirm', 'cancel'], null)
    if (!decision) throw refusal('invalid')
    if (!needVisit(caller).assistant.goAheads.decide(payload.confirmId, decision, caller.id))
      throw refusal('not_waiting', text("That request isn't waiting anymore."))
    return { ok: true }
  },

  'oxa:edit': ({ op, args, oxaSessionId }, caller) => {
    const { live, state, participant, id } = caller
    // Kept as a function because the workspace to change may belong to an ended visit or to the
    // current one. The limit is asked inside it, each time it runs.
    const edit = (workspace: OxaWorkspace) => editWorkspace(workspace, { op, args }, caller)
    const shown = { sessionId: state.sessionId, visitId: textOf(oxaSessionId) }
    // The ended visit is tried first, and only for people who run the room by their account. If
    // that changes nothing, the edit goes on to the current visit, where `needVisit` refuses an id
    // that belongs to another one.
    if (runsRoomByAccount(state, participant) && changeEndedVisit(live.platform, shown, edit))
      return { ok: true }
    const { assistant, visit } = needVisit(caller, oxaSessionId)
    const isVoteOnStage = op === 'board_vote' && visit.workspace.presented?.view === 'board'
    // A viewer needs the right to command and may then only vote, and only while the board is
    // presented. With `board_vote` and another view on stage, `isVoteOnStage` is false and the
    // viewer is refused.
    if (!canCommand(state, id) || (isViewerId(id) && !isVoteOnStage)) throw refusal('not_allowed')
    if (op === 'present' && !runsRoom(state, participant)) throw refusal('hosts_only')
    // A refused edit throws here, so `setWorkspace` isn't reached.
    const workspace = edit(visit.workspace)
    assistant.presence.setWorkspace(workspace)
    return { ok: true, version: workspace.version }
  },
}

/** Without a caller, the reader is the recorder: it sees what the room sees, and may do nothing. */
function describeAssistant(
  { platform }: LivePlatform,
  room: LiveRoom,
  caller: RoomCaller | null,
): OxaSyncResult {
  if (!room.state?.oxa) return refusal('disabled').answer()
  const { presence, goAheads } = assistantOf(platform, room)
  const { visit } = presence
  const standing = { ok: true, available: true, canCommand: !!caller && canCommand(caller.state, caller.id) }
  if (!visit) return { ...standing, active: false }
  // After a restart of the platform, nothing listens to the room yet.
  if (!visit.paused) speechOf(platform).startAgent(room)
  const { presented } = presence
  const isWaiting = caller !== null && waitsForStream(caller.state, caller.participant)
  // Viewers and people waiting for the stream get the audience's state, without the host's card or
  // a workspace. Those waiting don't learn what is presented either.
  if (caller && (isViewerId(caller.id) || isWaiting))
    return {
      ...standing,
      active: true,
      state: presence.stateFor('audience'),
      presented: isWaiting ? null : forAudience(presented),
    }
  // Only people who run the room get the card to decide on. For the recorder this is null, and the
  // spread of a null caller below adds no workspace.
  const ask = caller && runsRoom(caller.state, caller.participant) ? goAheads.card : null
  return {
    ...standing,
    active: true,
    state: presence.stateFor('room'),
    presented,
    ask,
    ...(caller &&
      canCommand(room.state, caller.id) && { workspace: presence.workspaceFor(caller.id, visit) }),
  }
}

/** Tells a page where the assistant stands. The recorder may ask too, though it has no seat. */
export function answerOxaSync(live: LivePlatform, socket: Socket) {
  socket.on('oxa:sync', (payload: unknown, answer?: unknown) => {
    if (typeof answer !== 'function') return
    const { meetingId, timezone } = recordOf(payload)
    // A seat in the room is looked for first, then one in the audience. If both are missing, the
    // socket may still be some room's recorder.
    const caller = callerOf(live, socket, meetingId) ?? viewerSeatOf(live, socket, 'oxa:sync')
    const room = caller?.room ?? live.rooms.all().find((one) => one.isRecorder(socket))
    if (caller)
      assistantOf(live.platform, caller.room).timeZones.set(
        caller.participant,
        normalizeTimeZone(timezone, 'UTC'),
      )
    // With no room found, or while the platform is paused, the page gets `oxa_sync_retry`. The
    // time zone has been stored by then if there was a caller.
    answer(
      room && !live.isPaused ? describeAssistant(live, room, caller) : refusal('oxa_sync_retry').answer(),
    )
  })
}

function readChat({ live, room, state, participant, id }: RoomCaller, sent: KeptMessage) {
  const { id: messageId, message, recipientId } = sent
  // A private message counts only if it is sent to her, and then needs no mention; one to somebody
  // else is ignored even if it mentions her. A message to the whole room needs the mention.
  const isToHer = recipientId ? recipientId === OXA_PARTICIPANT_ID : OXA_MENTION.test(message)
  const words = isToHer ? requestIn(sent) : ''
  // Nothing is thrown when the right is missing: the message has already been accepted as chat,
  // and just isn't taken as a request.
  if (words && !isViewerId(id) && canCommand(state, id))
    assistantOf(live.platform, room).request({
      participant,
      words,
      source: recipientId ? 'dm' : 'chat',
      messageId,
    })
}

/** Lets the assistant hear the rooms, read their chats, and come and go with their sessions. */
export function followRoomsAsAssistant(live: LivePlatform) {
  const { platform } = live
  speechOf(platform).heard.subscribe(({ room, participant, text: sentence, isFinal, startMs }) => {
    // Unfinished sentences are skipped, so she doesn't hear the same words several times as they
    // change.
    if (isFinal) assistantOf(platform, room).hear(participant, sentence, startMs)
  })
  live.messageAccepted.subscribe(readChat)
  live.messageRewritten.subscribe((room, message) => assistantOf(platform, room).noteRewriting(message))
  live.nextTalkBegins.subscribe((room) => assistantOf(platform, room).beginNextTalk())
  platform.events.on('participant.joined', ({ data }) => {
    const room = live.rooms.byId(textOf(data.roomId))
    const state = room?.state
    // She comes by herself only when the host joins, and not if she was already invited, so a host
    // who rejoins doesn't bring her back after a dismissal.
    if (!room || !state?.oxa || state.wasAssistantInvited || state.hostId !== data.participantId) return
    if (isAutoJoinOn(platform, room.id)) assistantOf(platform, room).presence.join('auto')
  })
  platform.events.on(['participant.joined', 'participant.left'], ({ data }) => {
    const room = live.rooms.byId(textOf(data.roomId))
    if (room) assistantOf(platform, room).presence.reviewReaders()
  })
  live.rooms.followChanges((room) => assistantOf(platform, room).presence.reviewGuests())
  platform.events.on('room.ending', ({ data }) => {
    const room = live.rooms.byId(textOf(data.roomId))
    // The room is looked up again by its id, and an event for one that is no longer held is
    // ignored.
    if (room) assistantOf(platform, room).leave('meeting_ended')
  })
}
