import { textOf } from '@protocol/fields'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { USERS } from '../../accounts/users/users'
import { dueKind } from '../../ground/dueWork'
import { liveOf } from '../../live/live'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { type EventRecord, isSessionOf, sessionsIn } from '../eventRecords'
import { nextStartOf, readSchedule } from '../eventSettings'
import { isAfterSession } from '../isAfterSession'

/** How long co-hosts can still open the room after a session, in case it was interrupted. */
const AFTER_END_MS = 12 * 3_600_000

const SETTLE = dueKind<{ roomId: string }>('settle-co-hosts')

interface Moment {
  roomId: string
  now: number
  /**
   * The event that the room holds. Or the one that it held before its hosts began to see other
   * people.
   */
  heldId: string | null | undefined
  isHeldOver: boolean
  isThere: (email: string) => boolean
}

/**
 * Until when the co-hosts of a session can open the room that was made for it. For a series, and for
 * a session that was only tried out, the next start counts. A session that was never held also ends
 * after its day.
 */
function lastDoorOf(session: EventRecord, now: number): number {
  const startMs = nextStartOf(session, now) ?? readSchedule(session).startMs ?? 0
  const lastAt = Math.max(Date.parse(textOf(session.endedAt)) || 0, startMs)
  return lastAt > 0 ? lastAt + AFTER_END_MS : Infinity
}

/**
 * The co-hosts of a session who may run this room now.
 * If the room was made for this session, they may until it is over, because hosts also meet there
 * before. In other rooms they may only while the session runs. When the hosts see other people
 * afterwards, only co-hosts who have stayed keep their rights.
 */
function coHostsOf(session: EventRecord, { roomId, now, heldId, isHeldOver, isThere }: Moment): string[] {
  const { co_host_emails, allow_co_hosts_start } = readWebinarSettings(session)
  if (session.id === heldId) return isHeldOver ? co_host_emails.filter(isThere) : co_host_emails
  if (session.ownRoomId !== roomId || !allow_co_hosts_start) return []
  if (session.status === 'draft' || session.status === 'cancelled') return []
  return lastDoorOf(session, now) <= now ? [] : co_host_emails
}

/** Gives the co-hosts of the room's sessions the right to run it, and takes it from others. */
export function settleCoHosts(platform: Platform, roomId: string) {
  const { records, events, due } = platform
  const room = records.of(ROOMS).get(roomId)
  if (!room) return
  const open = liveOf(platform).rooms.byId(roomId)
  const formerId = open?.state?.formerEventId
  const heldId = open?.state?.eventId ?? formerId
  const held = heldId ? sessionsIn(platform).get(heldId) : null
  const sessions = [
    // Sessions are found by the room that was made for them. Any other room may have thousands.
    ...sessionsIn(platform)
      .list({ ownRoomId: roomId, ownerId: room.ownerId })
      .filter((session) => session.roomId === roomId),
    ...(held && isSessionOf(platform, held, roomId) ? [held] : []),
  ]
  const now = platform.clock.now()
  const isHeldOver = !!open && !!held && (held.id === formerId || isAfterSession(open, held, now))
  const isThere = (address: string) =>
    [...(open?.participants.values() ?? [])].some(({ email }) => email === address)
  const at = { roomId, now, heldId, isHeldOver, isThere }
  const emails = [...new Set(sessions.flatMap((session) => coHostsOf(session, at)))].toSorted()
  // Nothing else happens in the room of a session that nobody has held.
  const doors = sessions.map((session) => lastDoorOf(session, now)).filter((endMs) => endMs > now)
  const settleAt = emails.length > 0 ? Math.min(...doors) : Infinity
  if (settleAt < Infinity && settleAt !== room.coHostsSettleAt) {
    records.of(ROOMS).update(roomId, { coHostsSettleAt: settleAt })
    due.add(SETTLE, { roomId }, { afterMs: settleAt - now })
  }
  const before = room.sessionCoHosts ?? []
  if (emails.join() === before.join()) return
  records.of(ROOMS).update(roomId, { sessionCoHosts: emails })
  const isInOne = (email: string) => before.includes(email) !== emails.includes(email)
  for (const email of new Set([...before, ...emails].filter(isInOne))) {
    const user = records.of(USERS).find({ email })
    if (user) events.announce('access.changed', room.ownerId ?? '', { userId: user.id })
  }
}

/**
 * Updates the rights of invited co-hosts when sessions change, or when a room holds another one.
 */
export function followCoHosts(platform: Platform) {
  const { due, events } = platform
  due.handle(SETTLE, ({ roomId }) => settleCoHosts(platform, roomId))
  events.on(['room.event-changed', 'room.ended'], ({ name, data }) => {
    const roomId = textOf(data.roomId)
    settleCoHosts(platform, roomId)
    const isOpenToSome = (platform.records.of(ROOMS).get(roomId)?.sessionCoHosts ?? []).length > 0
    if (name === 'room.ended' && isOpenToSome) due.add(SETTLE, { roomId }, { afterMs: AFTER_END_MS })
  })
  // A co-host who lost the connection counted as present while their place was kept. That ends now.
  events.on('participant.left', ({ data }) => {
    const roomId = textOf(data.roomId)
    const { sessionCoHosts = [] } = platform.records.of(ROOMS).get(roomId) ?? {}
    if (sessionCoHosts.length === 0) return
    const userId = liveOf(platform).rooms.byId(roomId)?.state?.identities[textOf(data.participantId)]
    const email = userId && platform.records.of(USERS).get(userId)?.email
    if (email && sessionCoHosts.includes(email)) settleCoHosts(platform, roomId)
  })
  events.on(['record.created', 'record.updated'], ({ data }) => {
    const session = data.kind === 'scheduled-meeting' ? sessionsIn(platform).get(textOf(data.id)) : null
    // A session may name its room by its path.
    const ofSession = [session?.roomId, session?.ownRoomId, session?.heldInRoomId]
    const ids = ofSession.map((name) => findRoomRecord(platform, textOf(name))?.id)
    for (const roomId of new Set(ids)) if (roomId) settleCoHosts(platform, roomId)
  })
}
