/*
 * Answers the events by which a page reports its microphone, call and name, or asks for the state
 * of the room again. A report changes the record of the caller and is announced to the room only
 * if it differs from what is there. Both ways to a new name end in `rename`, which updates the
 * record, the stays and the breakout seat before it announces anything.
 */
import type { RoomParticipant } from '@protocol/room/records'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { changeBreakoutSeat } from '../breakouts/breakoutAssignments'
import type { Participant } from '../rooms/participant'
import { personForOthers } from '../rooms/personForOthers'
import { runsRoomByAccount } from '../rooms/roles'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, type RoomCaller } from '../socket/roomCaller'
import { noteNewName } from './stays'

function setMicrophone({ room }: RoomCaller, { person }: Participant, micMuted: unknown) {
  // The value comes from a page as `unknown`, so anything but a boolean is dropped. Repeats are
  // dropped too: pages may report the same state twice, through either of two events, and the room
  // hears of it once.
  if (typeof micMuted !== 'boolean' || micMuted === person.micMuted) return
  person.micMuted = micMuted
  room.tell('meeting-state:mic-state', { agoraUid: person.agoraUid, micMuted })
}

function setCallInterrupted({ room }: RoomCaller, person: RoomParticipant, callInterrupted: unknown) {
  // An absent field is `undefined` and ends here, so a presence update that carries only a name
  // leaves the call state alone.
  if (typeof callInterrupted !== 'boolean' || callInterrupted === person.callInterrupted) return
  person.callInterrupted = callInterrupted
  room.tell('meeting-state:call-state', { agoraUid: person.agoraUid, callInterrupted })
}

/** What pages say of themselves, and what they ask to be in step again. */
export const presenceHandlers: Handlers = {
  'meeting-state:presence-update': ({ participantName, callInterrupted }, caller) => {
    // The call state goes first, because the check of the name returns early when there is nothing
    // to rename. `rename` itself sets `nameUpdatedAt`, so once a name has changed, names in later
    // presence updates are passed over; `participant-rename` has no such check.
    const { person } = caller.participant
    setCallInterrupted(caller, person, callInterrupted)
    const name = cleanDisplayName(participantName)
    // A name that a host has given stays.
    if (!name || name === person.name || person.nameUpdatedAt) return
    rename(caller, caller.participant, name)
  },

  'meeting-state:media-state': ({ micMuted }, caller) => setMicrophone(caller, caller.participant, micMuted),
  'meeting-state:mic-state': ({ micMuted }, caller) => setMicrophone(caller, caller.participant, micMuted),

  // Diagnostics of the phone app's audio; the local platform keeps none.
  'meeting-state:audio-engine': () => {},

  'meeting-state:request-participants-sync': (_, { room, participant }) => room.sendRoster(participant),

  'meeting-state:request-live-session-state': (_, { state }) => {
    const { sessionId, meetingStartedAt, webinarLaunchedAt } = state
    return { sessionId, meetingStartedAt, webinarLaunchedAt }
  },

  'meeting-state:press-close': ({ id }, caller) => caller.room.presses.close(caller.id, shortText(id)),

  // The media network sees for itself who has come.
  'meeting-state:rtc-entry': () => {},

  'meeting-state:meeting-guests': (_, caller) => {
    // Throws for those who may not manage, before any address is gathered.
    needManager(caller)
    // Managing is not enough to see addresses: without running the room by account, the caller
    // gets the same list with each `email` null.
    const isShown = runsRoomByAccount(caller.state, caller.participant)
    const guests = [...caller.room.participants.values()].map(({ person, email }) => ({
      ...person,
      email: isShown ? email : null,
    }))
    return { guests }
  },

  'meeting-state:participant-rename': ({ name, ...person }, caller) => {
    // `name` is split off first, so the rest of the message serves to find the person.
    const target = caller.room.find(person)
    if (!target) throw notThere()
    // People sign contracts and bid under their names: nobody else writes these.
    if (target !== caller.participant) throw notAllowed()
    // Cleaning can leave nothing of a name, so the check for an empty one comes after it.
    const clean = cleanDisplayName(name)
    if (!clean) throw new Denied('invalid', 'Please enter a name.')
    rename(caller, target, clean)
    return { ok: true }
  },
}

/**
 * Expects a cleaned, non-empty name; both callers see to that.
 */
function rename({ room, state, live }: RoomCaller, participant: Participant, name: string) {
  const { person } = participant
  person.name = name
  person.displayName = name
  noteNewName(state, participant)
  changeBreakoutSeat(room, person.agoraUid, { odName: name })
  // Grows with each change, even if two fall in the same millisecond or the clock steps back: with
  // 1000 stored and a clock at 1000 or 900, the result is 1001. Pages can therefore tell the newer
  // of two notices.
  person.nameUpdatedAt = Math.max(live.platform.clock.now(), (person.nameUpdatedAt ?? 0) + 1)
  const { agoraUid, nameUpdatedAt } = person
  const notice = { agoraUid, name, nameUpdatedAt }
  // If others may not see this person's name, the notice goes to the managers and to the person
  // alone. Telling the whole room would give the name away.
  if (personForOthers(state, person).name) room.tell('meeting-state:participant-renamed', notice)
  else {
    room.tell('meeting-state:participant-renamed', notice, { to: 'managers' })
    room.tellOne(participant, 'meeting-state:participant-renamed', notice)
  }
  room.changed()
}
