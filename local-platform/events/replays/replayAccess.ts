import { type AnyRecord, textOf } from '@protocol/fields'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { toInstant } from '@/public/model/eventFields'
import type { Platform } from '../../platform'
import { RECORDINGS, type StoredRecording } from '../../workspace/recordings/recordingRecords'
import { anyColleagueOf, mayLookInto } from '../../workspace/rooms/pastMeetings'
import { type EventRecord, readFirstText, sessionsIn } from '../eventRecords'
import { findEventState } from '../publicEvent'
import { hasSeat, registrationsIn, type StoredRegistration } from '../registrations/registration'

/** Who may watch the recording of an event in this state after its end. */
export function replayViewersOf({ clock }: Platform, state: AnyRecord | null): string[] {
  const { replay_access, replay_available_until } = state ?? {}
  if ((toInstant(replay_available_until) ?? Infinity) <= clock.now()) return []
  if (replay_access === 'open') return ['registrants', 'everybody']
  return replay_access === 'registration' ? ['registrants'] : []
}

/**
 * Whether a series keeps its replay open to this registrant although it has got new dates: they could watch it when
 * it was over.
 */
const keepsReplayFor = ({ replayKeptSince }: EventRecord, registration?: StoredRegistration): boolean =>
  registration !== undefined && registration.registeredAt <= textOf(replayKeptSince)

/**
 * The recording that the registrants of an event may watch now, or one of them; null when there is none.
 */
export function findRegistrantsReplay(
  platform: Platform,
  eventId: string,
  registration?: StoredRegistration,
): StoredRecording | null {
  const session = sessionsIn(platform).get(eventId)
  if (!session) return null
  const present = findEventState(platform, session.id) ?? {}
  const state = keepsReplayFor(session, registration)
    ? { ...present, status: 'ended', recurringEvent: false }
    : present
  if (state.replay_access !== 'registration') return null
  if (!computeEventPageState(state, platform.clock.now()).can_watch_replay) return null
  const recording = platform.records.of(RECORDINGS).get(readFirstText(session, 'replay_recording_id'))
  // Hosts can write any recording into their session. So the recording itself must belong to this
  // session, and must not be a patient's visit.
  if (recording?.eventId !== session.id || recording.ownerId !== session.ownerId) return null
  return mayLookInto(platform, anyColleagueOf(session.ownerId), recording.roomId) ? recording : null
}

/** The same for one registrant, as long as they have their seat. */
export function findReplayFor(platform: Platform, registrationId: string): StoredRecording | null {
  const registration = registrationsIn(platform).get(registrationId)
  return registration && hasSeat(registration)
    ? findRegistrantsReplay(platform, registration.webinarId, registration)
    : null
}
