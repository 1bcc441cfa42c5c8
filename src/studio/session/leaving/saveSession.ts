/*
 * Sends the record of a session to the server for a person who manages the room, is no guest and
 * has been inside. A call first checks token and role, then describes the session from the state
 * of room and media, may wait for the last captions, and posts the result. The number of attempts
 * and the current request are kept per studio, so overlapping calls share one request, and a call
 * after a failure may try again, up to three requests in all.
 */
import { cutText, recordOf, textOf } from '@protocol/fields'
import { requestReply } from '@/lib/api/requestJson'
import { logger } from '@/lib/logging/logger'
import { getAuthToken, isAuthSessionBlocked } from '@/lib/session/tokenStore'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { attempt } from './attempt'

const SESSION_SAVE_MAX_ATTEMPTS = 3
const MAX_PARTICIPANTS = 40
const CAPTION_WAIT_MS = 4_000

type Tile = Pick<ParticipantTile, 'rawUid' | 'name' | 'isLocal' | 'kind'>

/** Who was there, for the session's history: the own name first, and nobody twice. */
export function listSavedParticipants(
  ownName: string,
  tiles: readonly Tile[],
  people: Readonly<Record<string, object>>,
) {
  const others = tiles
    .filter(({ isLocal, kind }) => !isLocal && kind !== 'screen-share')
    .map(({ rawUid: uid, name }) => {
      // The tile's own name wins, then the names the room holds for that uid. If both are missing,
      // uid 7 becomes "Participant 7".
      const known = recordOf(people[uid])
      const fallback = uid ? `Participant ${uid}` : 'Guest'
      return {
        name: name || textOf(known.displayName) || textOf(known.name) || fallback,
        email: textOf(known.email),
        uid,
      }
    })
  const all = [...(ownName ? [{ name: ownName, email: '', uid: '' }] : []), ...others]
  // People are compared by uid, else email, else name. With the keys hana, 7, 7, 8 the second 7
  // sits at index 2 while indexOf finds 1, so it is dropped. The own entry has no uid or email and
  // is compared by name.
  const keys = all.map(({ uid, email, name }) => (uid || email || name).trim().toLowerCase())
  return all
    .filter((_, index) => keys[index] && keys.indexOf(keys[index]) === index)
    .slice(0, MAX_PARTICIPANTS)
    .map(({ name, email, uid }) => ({
      name: cutText(name, 160),
      email: cutText(email, 254),
      uid: cutText(uid, 128),
    }))
}

function describeSession({ entry, room, media }: Studio) {
  const {
    name,
    room: { key, name: roomName },
  } = entry.get()
  const { snapshot, liveSessionId, meetingStartedAt } = room.get()
  return {
    roomId: key,
    meetingId: key,
    sessionId: liveSessionId || snapshot?.sessionId,
    participants: listSavedParticipants(name, media.get().participants, snapshot?.participants ?? {}),
    meetingName: cutText(snapshot?.sessionName || roomName, 500),
    startedAt: meetingStartedAt,
  }
}

/** The status says whether the session is stored or only accepted, so this reads it. */
async function send(session: object, token: string): Promise<void> {
  const { status, body } = await requestReply('/rooms/save-meeting-session', {
    method: 'POST',
    body: session,
    token,
    keepalive: true,
    timeoutMs: null,
  })
  const { success, durable } = body ?? {}
  if (status >= 300) throw new Error(`Save session HTTP ${status}`)
  // A status in the 200s isn't enough. Without `success: true` in the body this throws as well, so
  // the attempt counts as failed.
  if (status === 202 || durable === false || success !== true)
    throw new Error('Session save accepted but not durably confirmed')
  logger.info('[SaveSession] durable save response:', status)
}

async function awaitLastCaptions(studio: Studio): Promise<void> {
  const flush = () =>
    studio.media.get().flushPendingTranscript({ awaitAdmission: true, timeoutMs: CAPTION_WAIT_MS })
  try {
    await flush()
  } catch (error) {
    // A timeout has already used up the whole wait, so the save goes on. Other errors get one more
    // flush.
    if (recordOf(error).code === 'TRANSCRIPT_ADMISSION_TIMEOUT')
      return logger.warn(
        '[SaveSession] caption admission wait timed out; proceeding with session save:',
        error,
      )
    logger.warn('[SaveSession] retrying pending transcript admission before save:', error)
    await attempt('[SaveSession] proceeding with session save despite un-admitted tail captions:', flush)
  }
}

/** `request` stays after a success, so that a session is saved once. */
const savesOf = studioPart((): { attempts: number; request: Promise<boolean> | null } => ({
  attempts: 0,
  request: null,
}))

/** Saves the session for its history, if this person runs it. */
export async function saveSession(studio: Studio, { awaitsCaptions = false } = {}): Promise<void> {
  const saves = savesOf(studio)
  // If another person has signed in in another tab, the session must not be saved to their account.
  const token = isAuthSessionBlocked() ? '' : getAuthToken()
  const isEligible =
    studio.role.get().canManage && !studio.role.get().isGuest && studio.session.get().hasBeenInside
  if (!token || !isEligible || saves.attempts >= SESSION_SAVE_MAX_ATTEMPTS) return
  // Taken before the wait for captions, so people who drop out meanwhile are still listed.
  const session = describeSession(studio)
  if (awaitsCaptions) await awaitLastCaptions(studio)
  // Looked at after the wait, during which another call may have started the request.
  if (!saves.request) {
    saves.attempts += 1
    const failure = `[SaveSession] save failed (attempt ${saves.attempts}/${SESSION_SAVE_MAX_ATTEMPTS}):`
    saves.request = attempt(failure, () => send(session, token))
  }
  // Clearing a failed request lets a later call send again, but the attempt stays counted.
  if (!(await saves.request)) saves.request = null
}
