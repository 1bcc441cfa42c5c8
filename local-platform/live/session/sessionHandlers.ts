import { listOf, recordOf, textOf } from '@protocol/fields'
import type { RoomNotices } from '@protocol/room/events'
import { DOCTORS_DECIDE } from '../../workspace/rooms/doctorsDoor'
import { tellNeighbors } from '../breakouts/breakoutAssignments'
import { clearFormerGuests } from '../people/clearFormerGuests'
import { companyIn } from '../people/companies'
import { countReaction, noteEngagement } from '../people/noteEngagement'
import { isConnected } from '../people/presence'
import { noteAudience } from '../people/talks'
import { tellSendingPermission } from '../people/tellSendingPermission'
import { personForOthers } from '../rooms/personForOthers'
import { mayAsGuest, maySend } from '../rooms/rights'
import { applyRole, roleOf, runsRoom } from '../rooms/roles'
import { Denied } from '../socket/denied'
import { shortText, type Handlers, needManager, needSize, type RoomCaller } from '../socket/roomCaller'
import { endForbiddenShares } from '../stage/screenShares'
import { reviewWaitingRoom } from '../waiting-room/reviewWaitingRoom'
import { tellWaiting } from '../waiting-room/waitingRoomOf'
import { bringLaunchedEvent } from './bringEvent'
import { listJoined } from './claims'
import { endMeeting } from './endMeeting'
import { isAmongItsPeople } from './holdEvent'
import { plannedKindOf } from './kinds'
import { holdStarted, planNextEvent } from './nextEvent'
import { callAsTyped, callForAudience } from './sessionName'
import { setLiveStreaming, tellSession } from './tellSession'

const LARGEST_RECORD = 256_000
const LARGEST_REACTION = 2_000

/** Starts the webinar. From now on, people without a role of their own are its audience. */
function launchWebinar({ state, room, live }: RoomCaller) {
  const senders = [...room.participants.values()].filter(({ person }) => maySend(state, person.participantId))
  const kind = plannedKindOf(live.platform, state.eventId) ?? state.sessionType
  if (kind === 'livestream') state.isLaunchedStream = true
  state.sessionType = 'webinar'
  state.webinarLaunchedAt = Math.max(live.platform.clock.now(), (state.lastWebinarEndedAt ?? 0) + 1)
  state.webinarEndedAt = null
  for (const participant of room.participants.values()) applyRole(state, participant)
  endForbiddenShares(room)
  for (const participant of senders) tellSendingPermission(room, participant, true)
  const call = companyIn(state)
  if (!noteAudience(live, room) || !call) return
  clearFormerGuests(live, room)
  callForAudience(live, room, state, call)
}

/**
 * Refuses to let a colleague who may not see patients make a webinar of a doctor's meeting. The patient
 * would become the audience, and anybody could watch. People who are early for the webinar are no patients.
 */
function needNoPatient({ live, room, state, participant }: RoomCaller) {
  if (!participant.isKeptFromVisits || state.sessionType !== 'meeting') return
  const [joined] = listJoined(live, room)
  if (!joined || !isAmongItsPeople(live, room, joined.next))
    throw new Denied('not_allowed', DOCTORS_DECIDE.launching)
}

function needReactions({ state, id, room, participant: { personKey } }: RoomCaller) {
  if (!mayAsGuest(state, id, 'allowGuestReactions')) throw new Denied('disabled_by_host')
  if (!room.reactionLimit.allow(personKey)) throw new Denied('throttled')
}

const LONGEST_EMOJI = 32

/**
 * Refuses reactions with letters. Everybody sees a reaction over the stage, so people who may not
 * write there, or are silenced, could use it to write.
 */
function needNoWords(reaction: unknown) {
  const emoji = textOf(reaction) || textOf(recordOf(reaction).emoji)
  if (emoji.length > LONGEST_EMOJI || /\p{L}/u.test(emoji)) throw new Denied('invalid')
}

/**
 * Sends a reaction or an effect with its sender's name, as far as the list of people shows that.
 */
function throwIntoRoom<Name extends 'meeting-state:reaction-broadcast' | 'meeting-state:effect-broadcast'>(
  { room, state, participant }: RoomCaller,
  name: Name,
  thrown: RoomNotices[Name],
) {
  const { agoraUid, participantId: userId, name: userName } = participant.person
  const notice = { ...thrown, agoraUid, userId, userName }
  const shown = { ...notice, userName: personForOthers(state, participant.person).name }
  tellNeighbors(room, participant, name, notice, shown)
}

/** The session as a whole: its name and end, what hosts announce, and what everybody throws into the room. */
export const sessionHandlers: Handlers = {
  'meeting-state:session-update': ({ sessionName, expectedSessionName, webinarStarted }, asked) => {
    needManager(asked)
    const { room, live } = asked
    if (expectedSessionName !== undefined && expectedSessionName !== asked.state.sessionName) {
      throw new Denied('name_changed', 'The session was renamed meanwhile.')
    }
    const isLaunch = webinarStarted === true && asked.state.webinarLaunchedAt === null
    if (isLaunch) needNoPatient(asked)
    if (isLaunch) holdStarted(live, room, asked.participant)
    const { state } = room
    if (!state) throw new Denied('state_unavailable')
    const name = shortText(sessionName, 200).trim()
    if (name) callAsTyped(live, room, state, name)
    if (isLaunch) {
      const seat = { ...asked, state }
      bringLaunchedEvent(seat)
      launchWebinar(seat)
    }
    tellSession(room, state)
    if (isLaunch) {
      for (const participant of room.participants.values()) room.sendRoster(participant)
      reviewWaitingRoom(live, room)
    }
    if (isLaunch || name)
      live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
    room.changed()
    return { ok: true }
  },

  'meeting-state:end': ({ launchedAt }, caller) => {
    needManager(caller)
    const endedBy = { userId: caller.state.identities[caller.id] ?? null, participantId: caller.id }
    return endMeeting(caller.live, caller.room, { launchedAt, endedBy })
  },

  // The recorder alone says whether a room is recorded: no page can hide a recording from the others, or feign one.
  'meeting-state:recording-update': (_, caller) => {
    needManager(caller)
    caller.room.tell('meeting-state:recording-changed', caller.state.recording)
  },

  'meeting-state:livestream-update': ({ isLiveStreaming }, caller) => {
    needManager(caller)
    const { state, room, live, participant } = caller
    // A page speaks for its own destinations only; another host's may still be on air. Guests who were made co-host are
    // not believed.
    const isClaimed = isLiveStreaming === true && participant.standing !== null
    const isOnAir = isClaimed || !!state.converters?.length || !!state.hasOwnStream
    const eventBefore = state.eventId
    if (isOnAir && state.sessionType === 'livestream') bringLaunchedEvent(caller)
    setLiveStreaming(live.platform, room, state, isOnAir)
    if (state.eventId !== eventBefore)
      live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
    // People who came after the event's time get in, too, when it goes on.
    if (isOnAir) reviewWaitingRoom(live, room)
    // The next event may be due. If the host goes live again, they mean that one.
    else planNextEvent(live, room)
    room.changed()
  },

  'meeting-state:brand-kit-update': ({ brandKit, changedFields }, caller) => {
    needManager(caller)
    const sent = recordOf(brandKit)
    const changed = new Set(listOf(changedFields))
    const changes = Object.entries(sent).filter(([name]) => changed.has(name))
    const amended = { ...sent, ...caller.state.brandKit, ...Object.fromEntries(changes) }
    const kit = needSize(changedFields ? amended : sent, LARGEST_RECORD)
    caller.state.brandKit = kit
    caller.room.tell('meeting-state:brand-kit-changed', { brandKit: kit })
    caller.room.changed()
  },

  'meeting-state:prompter-sync': ({ prompter }, caller) => {
    needManager(caller)
    const { state, room, participant } = caller
    state.prompter = prompter === null ? null : needSize(recordOf(prompter), LARGEST_RECORD)
    room.tell(
      'meeting-state:prompter-changed',
      { prompter: state.prompter },
      { to: 'managers', except: participant },
    )
    room.changed()
    const delivered = [...room.participants.values()].some(
      (other) => other !== participant && isConnected(other) && runsRoom(state, other),
    )
    return { ok: true, delivered }
  },

  'meeting-state:prompter-request': (_, caller) => {
    needManager(caller)
    caller.room.tellOne(caller.participant, 'meeting-state:prompter-changed', {
      prompter: caller.state.prompter,
    })
  },

  'meeting-state:broadcast-message': ({ message, target, messageId }, caller) => {
    needManager(caller)
    const { room, participant, live, state } = caller
    const notice = {
      message: shortText(message, 2000),
      target: shortText(target, 40) || 'everyone',
      messageId: shortText(messageId, 128),
      sentAt: live.platform.clock.now(),
      senderName: participant.person.name,
      senderRole: roleOf(state, participant.person.participantId),
    }
    if (!notice.message.trim()) throw new Denied('invalid', 'Please write a message.')
    if (notice.target === 'breakouts') {
      const inBreakouts = new Set(
        state.breakouts?.rooms.flatMap(({ participants }) => participants.map(({ odId }) => odId)),
      )
      for (const [uid, other] of room.participants) {
        if (inBreakouts.has(uid)) room.tellOne(other, 'meeting-state:broadcast-message', notice)
      }
    } else {
      room.tell('meeting-state:broadcast-message', notice)
      tellWaiting(room, 'meeting-state:broadcast-message', notice)
    }
    return { ok: true }
  },

  'meeting-state:reaction': ({ reaction }, caller) => {
    needReactions(caller)
    needSize(reaction, LARGEST_REACTION)
    needNoWords(reaction)
    countReaction(caller, recordOf(reaction).boosted === true)
    noteEngagement(caller)
    const { reactionTotals } = caller.state
    throwIntoRoom(caller, 'meeting-state:reaction-broadcast', { reaction, reactionTotals })
    return { ok: true }
  },

  'meeting-state:effect': ({ effectId }, caller) => {
    needReactions(caller)
    countReaction(caller)
    noteEngagement(caller)
    throwIntoRoom(caller, 'meeting-state:effect-broadcast', { effectId: shortText(effectId, 64) })
    return { ok: true }
  },
}
