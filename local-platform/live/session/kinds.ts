import type { MeetingType } from '@protocol/room/records'
import { meetingTypeOf } from '@/realtime/room/records/session/meetingTypes'
import { type EventRecord, readFirstText, sessionsIn } from '../../events/eventRecords'
import type { Platform } from '../../platform'
import type { RoomState } from '../rooms/roomState'

/**
 * Decides what kind of session a room holds, and when its audience gets something of it. All code
 * asks here.
 */

/** The kind of an event. Null for no event, or one of another kind. */
export const kindOfEvent = (event: EventRecord | null): MeetingType | null =>
  meetingTypeOf(event && readFirstText(event, 'session_type'))

export const plannedKindOf = (platform: Platform, eventId: string | null): MeetingType | null =>
  kindOfEvent(sessionsIn(platform).get(eventId ?? ''))

/**
 * The kind of a session: what was planned, else what its room is for, else what the host's page
 * says.
 */
export const chooseMeetingType = (
  planned: MeetingType | null,
  ofRoom: unknown,
  asked: unknown,
): MeetingType => planned ?? meetingTypeOf(ofRoom) ?? meetingTypeOf(asked) ?? 'meeting'

type Progress = Pick<RoomState, 'sessionType' | 'eventId' | 'isLiveStreaming' | 'webinarLaunchedAt'>

/**
 * Whether only the team is in, and an audience waits for the start of a webinar or a planned live
 * stream. If the picture already goes out to other platforms, the audience may see it here, too.
 */
export function isRehearsal({ sessionType, eventId, isLiveStreaming, webinarLaunchedAt }: Progress): boolean {
  const isStreamOffAir = sessionType === 'livestream' && eventId !== null && !isLiveStreaming
  return webinarLaunchedAt === null && (sessionType === 'webinar' || isStreamOffAir)
}

/** Whether a planned live stream is off air for a moment: its audience waits for it to go on. */
export const isPaused = (state: Progress & Pick<RoomState, 'onAirSince'>): boolean =>
  isRehearsal(state) && state.onAirSince === null

/** Whether people are among themselves: in a call, which may come before a webinar, or in a rehearsal. */
export const isOffAir = (state: Progress): boolean => state.sessionType === 'meeting' || isRehearsal(state)

/** Whether an audience sees it now, here or at other places. */
export const isOnAir = ({
  isLiveStreaming,
  webinarLaunchedAt,
}: Pick<RoomState, 'isLiveStreaming' | 'webinarLaunchedAt'>): boolean =>
  isLiveStreaming || webinarLaunchedAt !== null

/**
 * Whether a planned webinar is over, though its hosts may have stayed. This session does not start it again:
 * people who come now want to see them, and ask to be let in.
 */
export const isWebinarOver = ({
  eventId,
  webinarEndedAt,
}: Pick<RoomState, 'eventId' | 'webinarEndedAt'>): boolean => eventId !== null && webinarEndedAt !== null

/** Whether an audience has seen something of the session. Its kind does not change then. */
export const hasHadAudience = (
  state: Pick<RoomState, 'isLiveStreaming' | 'webinarLaunchedAt' | 'lastWebinarEndedAt' | 'onAirSince'>,
): boolean => isOnAir(state) || state.lastWebinarEndedAt !== null || state.onAirSince !== undefined

/** Whether something was written or shown in the broadcast that runs: it is for everybody who comes. */
export const isOfBroadcast = (
  { webinarLaunchedAt, onAirSince }: Pick<RoomState, 'webinarLaunchedAt' | 'onAirSince'>,
  at: number,
): boolean => at >= (webinarLaunchedAt ?? onAirSince ?? Infinity)
