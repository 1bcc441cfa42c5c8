import type { RoomParticipant } from '@protocol/room/records'
import { noteNewName } from '../clinic/currentVisit'
import { personForOthers } from '../rooms/personForOthers'
import type { Place } from '../rooms/place'
import { seesAddresses } from '../rooms/roles'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, type Seat } from '../socket/seat'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'

function setMicrophone({ room }: Seat, { person }: Place, micMuted: unknown) {
  if (typeof micMuted !== 'boolean' || micMuted === person.micMuted) return
  person.micMuted = micMuted
  room.tell('meeting-state:mic-state', { agoraUid: person.agoraUid, micMuted })
}

function setCallInterrupted({ room }: Seat, person: RoomParticipant, callInterrupted: unknown) {
  if (typeof callInterrupted !== 'boolean' || callInterrupted === person.callInterrupted) return
  person.callInterrupted = callInterrupted
  room.tell('meeting-state:call-state', { agoraUid: person.agoraUid, callInterrupted })
}

/** What pages say of themselves, and what they ask to be in step again. */
export const presenceHandlers: Handlers = {
  'meeting-state:presence-update': ({ participantName, callInterrupted }, seat) => {
    const { person } = seat.place
    setCallInterrupted(seat, person, callInterrupted)
    const name = cleanDisplayName(participantName)
    // A name that a host has given stays.
    if (!name || name === person.name || person.nameUpdatedAt) return
    rename(seat, seat.place, name)
  },

  'meeting-state:media-state': ({ micMuted }, seat) => setMicrophone(seat, seat.place, micMuted),
  'meeting-state:mic-state': ({ micMuted }, seat) => setMicrophone(seat, seat.place, micMuted),

  // Diagnostics of the phone app's audio; the local platform keeps none.
  'meeting-state:audio-engine': () => {},

  'meeting-state:request-participants-sync': (_, { room, place }) => room.sendRoster(place),

  'meeting-state:request-live-session-state': (_, { state }) => {
    const { sessionId, meetingStartedAt, webinarLaunchedAt } = state
    return { sessionId, meetingStartedAt, webinarLaunchedAt }
  },

  'meeting-state:press-close': ({ id }, seat) => seat.room.presses.close(seat.id, shortText(id)),

  // The media network sees for itself who has come.
  'meeting-state:rtc-entry': () => {},

  'meeting-state:meeting-guests': (_, seat) => {
    needManager(seat)
    const isShown = seesAddresses(seat.state, seat.place)
    const guests = [...seat.room.places.values()].map(({ person, email }) => ({
      ...person,
      email: isShown ? email : null,
    }))
    return { guests }
  },

  'meeting-state:participant-rename': ({ name, ...person }, seat) => {
    const target = seat.room.find(person)
    if (!target) throw notThere()
    // People sign contracts and bid under their names: nobody else writes these.
    if (target !== seat.place) throw notAllowed()
    const clean = cleanDisplayName(name)
    if (!clean) throw new Denied('invalid', 'Please enter a name.')
    rename(seat, target, clean)
    return { ok: true }
  },
}

function rename({ room, state, live }: Seat, place: Place, name: string) {
  const { person } = place
  person.name = name
  person.displayName = name
  noteNewName(state, place)
  person.nameUpdatedAt = Math.max(live.platform.clock.now(), (person.nameUpdatedAt ?? 0) + 1)
  const { agoraUid, nameUpdatedAt } = person
  const notice = { agoraUid, name, nameUpdatedAt }
  if (personForOthers(state, person).name) room.tell('meeting-state:participant-renamed', notice)
  else {
    room.tell('meeting-state:participant-renamed', notice, { to: 'managers' })
    room.tellOne(place, 'meeting-state:participant-renamed', notice)
  }
  room.changed()
}
