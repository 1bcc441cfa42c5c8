import { firstText, listOf, recordOf, textOf } from '@protocol/fields'
import { canPresentRole } from '@protocol/roles'
import { describeFailure } from '@/components/actions/useAction'
import { ApiError } from '@/lib/api/ApiError'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { serverNow } from '@/lib/time/serverNow'
import { toast } from '@/lib/toasts/toast'
import { normalizeEventStatus } from '@/public/model/event-state/normalizeEventStatus'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import type { Studio } from '../../state/Studio'
import type { StudioRoom } from '../../state/StudioEntry'
import { heldEventOf } from '../heldEvent'

const FINAL_CODES = new Set([
  'WEBINAR_BROADCAST_FORBIDDEN',
  'WEBINAR_ROOM_NOT_FOUND',
  'WEBINAR_ALREADY_ENDED',
])

function tellTrouble(title: string, description: string, variant?: 'destructive') {
  toast(title, { description, variant, duration: 8_000 })
}

/** Asks for the platform's own stream. A webinar goes on without one, unless the refusal is about the webinar itself. */
async function startBroadcast(studio: Studio): Promise<{ mayGoOn: boolean; show?: () => void }> {
  try {
    const { streamsOf } = await import('../../broadcast/streams/LiveStreams')
    return { mayGoOn: true, show: await streamsOf(studio).prepareOwnStream() }
  } catch (error) {
    logger.error('[Studio] Failed to start webinar broadcast:', error)
    const { code = '', status = 0 } = error instanceof ApiError ? error : {}
    const isFinal = FINAL_CODES.has(code) || status === 401 || status === 403
    const advice = isFinal
      ? translate('Could not start the webinar broadcast. Please retry.')
      : translate('Attendees may not see video. Retry using the streaming controls.')
    const description = describeFailure(translate, error, advice)
    if (code === 'WEBINAR_ALREADY_ENDED') tellTrouble(translate('This webinar has ended'), description)
    else tellTrouble(translate('Broadcast failed to start'), description, 'destructive')
    return { mayGoOn: !isFinal }
  }
}

/** Starts the webinar for its audience. The host then sees who is waiting. */
export async function startStudioWebinar(studio: Studio): Promise<void> {
  const { room, session } = studio
  if (session.get().webinarChange || room.get().snapshot?.webinarLaunchedAt) return
  session.patch({ webinarChange: 'starting' })
  await launchWebinar(studio).finally(() => session.patch({ webinarChange: null }))
}

async function launchWebinar(studio: Studio): Promise<void> {
  const { room, panels } = studio
  // Read now, because after the launch the room calls a live stream a webinar, too.
  const isStream = studio.role.get().sessionType === 'livestream'
  // A co-host may have launched it in the same moment.
  const running = await room.get().requestLiveSessionState()
  if (running?.webinarLaunchedAt) return
  const broadcast = await startBroadcast(studio)
  if (!broadcast.mayGoOn) return
  const { ok, error, notSwitchedOff } = await room.get().emitSessionUpdate({ webinarStarted: true })
  if (!ok) {
    const description = translate(error || "We couldn't start this webinar. Please try again.")
    return tellTrouble(translate('Webinar could not start'), description, 'destructive')
  }
  broadcast.show?.()
  if (isStream) void startPlannedStreams(studio)
  const names = listOf(notSwitchedOff).map(
    (one) => textOf(one) || textOf(recordOf(one).name) || translate('A guest'),
  )
  if (names.length > 0) panels.openDialog('stillOnAir', { names })
  if (room.get().hostControls.waitingRoomEnabled) panels.openPanel('participants')
  else toast(isStream ? translate('🔴 You are live') : translate('Webinar is live'), { duration: 3_000 })
}

async function startPlannedStreams(studio: Studio): Promise<void> {
  const { streamsOf } = await import('../../broadcast/streams/LiveStreams')
  const streams = streamsOf(studio)
  await streams.plan()
  if (streams.get().pending.length > 0) await streams.startPrelaunchDestinations()
}

/** A host who starts earlier than this probably doesn't mean the real start, and is asked. */
const EARLY_MS = 60 * 60_000

/** The room's event as it stands now; null without one, and when nobody can tell. */
async function readHeldEvent(studio: Studio): Promise<object | null> {
  const eventId = await heldEventOf(studio).ask()
  // There is no time limit, because a busy page may read the answer late, and the question must
  // still be asked.
  return eventId ? webinarsApi.getPublic(eventId, { asHost: true }).catch(() => null) : null
}

/** Whether the event takes place in this room. Its record names the room by its id, older ones by its name. */
function isHere(event: object, { key, documentId, name }: StudioRoom): boolean {
  const place = firstText(event, 'room_id').toLowerCase()
  return place === '' || [key, documentId, name].some((one) => one.toLowerCase() === place)
}

/**
 * Why nobody would come if the event started here: a colleague may have cancelled or moved it since
 * this host came.
 */
function findLostAudience(event: object, room: StudioRoom): [title: string, advice: string] | null {
  if (normalizeEventStatus(event) === 'cancelled')
    return [
      text('This event was cancelled'),
      text('Nobody can come to it any more. Schedule a new event to run it.'),
    ]
  if (isHere(event, room)) return null
  return [
    text('This event was moved to another room'),
    text('Its audience comes there. Open it from your schedule to start it.'),
  ]
}

/** The press on "Start Webinar". */
export async function askToStartWebinar(studio: Studio): Promise<void> {
  const event = await readHeldEvent(studio)
  const lost = event && findLostAudience(event, studio.entry.get().room)
  if (lost) return tellTrouble(translate(lost[0]), translate(lost[1]), 'destructive')
  // Of a series, its next date.
  const startsAt = event ? Date.parse(readEventStart(event)) : NaN
  if (startsAt - serverNow() > EARLY_MS) studio.panels.openDialog('startEarly', { startsAt })
  else askAboutGuests(studio)
}

/**
 * Starts the webinar. If people from the meeting are still in the room, the host is asked first:
 * they would become the audience.
 */
export function askAboutGuests(studio: Studio): void {
  const people = Object.values(studio.room.get().snapshot?.participants ?? {})
  const guests = people
    .filter(({ role }) => !canPresentRole(role) && role !== 'viewer')
    .map(({ displayName }) => displayName)
  if (guests.length > 0) studio.panels.openDialog('startWithGuests', { guests })
  else void startStudioWebinar(studio)
}

/**
 * Handles "Go Live". A planned stream starts like a webinar, because its audience is waiting. Any
 * other stream goes on or off air.
 */
export async function goLive(studio: Studio): Promise<void> {
  const { isLiveStreaming } = studio.room.get()
  const isPlanned = !isLiveStreaming && heldEventOf(studio).get() !== ''
  if (isPlanned || studio.entry.get().webinarId) return askToStartWebinar(studio)
  const { streamsOf } = await import('../../broadcast/streams/LiveStreams')
  await streamsOf(studio).goLive()
}

/** Lets in everybody who waits for a webinar that runs. */
export async function admitAllWaiting({ session, waitingRoom }: Studio): Promise<void> {
  if (session.get().webinarChange) return
  session.patch({ webinarChange: 'admitting' })
  const { ok, count, message, messageVars } = await waitingRoom.admitAll()
  session.patch({ webinarChange: null })
  if (ok === false)
    toast.error(translate('Could not admit guests'), {
      description: message && translate(message, messageVars),
    })
  else if (count === 0) toast.info(translate('No guests are waiting right now.'))
}
