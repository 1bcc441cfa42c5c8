import { titleOf } from '../../events/eventSettings'
import type { LivePlatform } from '../live'
import { clearFormerGuests } from '../people/clearFormerGuests'
import { companySince } from '../people/companies'
import { wasThere } from '../people/stays'
import { beginTalkOfThoseWhoStay, guestsWithHosts, LOOK_MS } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { holdNextMeeting, listMeetingsOf } from './nextEvent'
import { callAfterGoodbye, callNewCompany } from './sessionName'

/**
 * A client who is early may meet the one before: they walk in by an open door, or hosts let them in. Once only people of one
 * planned meeting are there, it is theirs alone, and shows nothing of others.
 */
function goOnAfterGoodbye(live: LivePlatform, room: LiveRoom, { person: gone }: Participant) {
  const { state } = room
  if (state?.sessionType !== 'meeting' || room.isForPatients()) return
  const [meeting, ...others] = listMeetingsOf(live, room, guestsWithHosts(room))
  if (!meeting || others.length > 0) return
  if (meeting.id === state.eventId) {
    // It has begun when hosts let them in. What people leave who have only come since then stays.
    const begunAt = companySince(room)
    if (!wasThere(room, gone.participantId, begunAt - 1)) return
    callAfterGoodbye(live, room, state, meeting)
    // Whoever has stayed for longer than a goodbye, such as a client's manager, has also worked with them.
    if (live.platform.clock.now() - begunAt > LOOK_MS) return
  } else {
    holdNextMeeting(live, room, state, meeting)
    if (meeting.id !== state.eventId) return
    beginTalkOfThoseWhoStay(live, room, state)
    callNewCompany(live, room, state, titleOf(meeting))
  }
  clearFormerGuests(live, room)
}

export const followGoodbyes = (live: LivePlatform) =>
  live.guestLeft.subscribe((room, guest) => goOnAfterGoodbye(live, room, guest))
