import { nextStartOf, titleOf } from '../../events/eventSettings'
import type { LivePlatform } from '../live'
import { clearFormerGuests } from '../people/clearFormerGuests'
import { companySince } from '../people/companies'
import { wasThere } from '../people/stays'
import { beginTalkOfThoseWhoStay, guestsWithHosts } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { EARLY_MS, holdNextMeeting, listMeetingsOf } from './nextEvent'
import { callAfterGoodbye, callNewCompany } from './sessionName'

/**
 * A client who is early may meet the one before: they walk in by an open door, or hosts let them in. Once those have gone, and
 * only people of one planned meeting are there, it is theirs alone. What the others have drawn, chosen or signed goes.
 */
function goOnAfterGoodbye(live: LivePlatform, room: LiveRoom, gone: Participant) {
  const { state } = room
  if (state?.sessionType !== 'meeting' || room.isForPatients()) return
  const [meeting, ...others] = listMeetingsOf(live, room, guestsWithHosts(room))
  const [ofGone] = listMeetingsOf(live, room, [gone])
  if (!meeting || others.length > 0 || ofGone?.id === meeting.id) return
  const now = live.platform.clock.now()
  if (meeting.id === state.eventId) {
    // It has begun when hosts let them in. What people leave who have only come since then stays.
    const begunAt = companySince(room)
    if (!wasThere(room, gone.person.participantId, begunAt - 1)) return
    callAfterGoodbye(live, room, state, meeting)
    // Whoever has stayed for so long, such as a client's manager, has also worked with them.
    if (now - begunAt > EARLY_MS) return
  } else {
    // Hosts may have let the next one in too early, who has gone again.
    const hasBegun = state.talks?.some(({ eventId }) => eventId === meeting.id)
    // Long before its time, whoever has gone may be back. Long after, those who stay are in the middle of their work.
    const isAboutTime = Math.abs((nextStartOf(meeting, now) ?? now) - now) <= EARLY_MS
    if (!hasBegun && !isAboutTime) return
    holdNextMeeting(live, room, state, meeting)
    if (meeting.id !== state.eventId) return
    beginTalkOfThoseWhoStay(live, room, state)
    callNewCompany(live, room, state, titleOf(meeting))
  }
  clearFormerGuests(live, room)
}

export const followGoodbyes = (live: LivePlatform) =>
  live.guestLeft.subscribe((room, guest) => goOnAfterGoodbye(live, room, guest))
