/*
 * Turns a link and a name into a seat, or into the refusal that keeps the visitor out. The room's
 * name is looked up once and the seat taken once, then the door is asked again and again. Only the
 * codes in WAITS keep the loop going.
 */
import { wait } from '@/lib/async/wait'
import { fetchRtcToken } from '@/realtime/room/credentials/tokens/fetchRtcToken'
import type { MediaTokenRefusal } from '@/realtime/room/credentials/tokens/MediaTokenResult'
import { type LabSeat, takeLabSeat } from '@/entry/lab/labSeat'
import { admissionPollInterval } from '../event-gate/admissionPolling'
import { lookupMeetingByName } from '../links/room-lookup/lookupMeetingByName'

/** What a personal link says. */
export interface LabLink {
  room: string
  webinarId: string
  registrationToken: string
}

export const readLabLink = (search: string): LabLink => {
  const given = new URLSearchParams(search)
  const textOf = (name: string) => given.get(name) ?? ''
  return { room: textOf('room'), webinarId: textOf('webinarId'), registrationToken: textOf('r') }
}

/** Whoever hears one of these stays, and gets in once it has changed. */
const WAITS: readonly (string | null)[] = ['ROOM_NOT_STARTED', 'WEBINAR_BROADCAST_NOT_LIVE', 'MEETING_LOCKED']

interface Visitor {
  name: string
  signal: AbortSignal
  onWait: (reason: string) => void
}

/** Stands at the room's door until it opens or says no. */
export async function passLabDoor(
  { room, ...link }: LabLink,
  { name, signal, onWait }: Visitor,
): Promise<LabSeat | MediaTokenRefusal> {
  const { canonical } = await lookupMeetingByName(room, { signal })
  // Taken before the loop, so each new try asks as the same participant. Without a canonical name
  // the link's own room is used.
  const seat = takeLabSeat(canonical ?? room, name)
  const options = { ...link, participantId: seat.participantId, freshRoomEntry: true, signal }
  for (;;) {
    const answer = await fetchRtcToken(seat.meetingId, seat.agoraUid, options)
    // An answer may still arrive after the visitor has left; throwing here keeps it from being
    // used.
    signal.throwIfAborted()
    // The token only proves that the door is open. The seat doesn't carry it.
    if (answer.token !== null) return seat
    if (!WAITS.includes(answer.code)) return answer
    onWait(answer.err)
    // Takes the signal too, so that leaving can end the pause between two tries.
    await wait(admissionPollInterval({ pending: true }), signal)
  }
}
