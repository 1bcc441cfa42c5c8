import { textOf } from '@protocol/fields'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { USERS } from '../../accounts/users/users'
import { liveOf } from '../../live/live'
import type { Platform } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { type EventRecord, isSessionOf, sessionsIn } from '../eventRecords'

/** Whoever co-hosts a session runs its room: one that serves only this session always, any other while it is held. */
function coHostsOf(session: EventRecord, roomId: string, heldId: string | null | undefined): string[] {
  const { co_host_emails, allow_co_hosts_start } = readWebinarSettings(session)
  const isOpenToThem = session.ownRoomId === roomId && allow_co_hosts_start
  const isOff = session.status === 'draft' || session.status === 'cancelled'
  return session.id === heldId || (isOpenToThem && !isOff) ? co_host_emails : []
}

function settleCoHosts(platform: Platform, roomId: string) {
  const { records, events } = platform
  const room = records.of(ROOMS).get(roomId)
  if (!room) return
  const heldId = liveOf(platform).rooms.byId(roomId)?.state?.eventId
  const held = heldId ? sessionsIn(platform).get(heldId) : null
  const sessions = [
    ...sessionsIn(platform).list({ roomId, ownerId: room.ownerId }),
    ...(held && isSessionOf(platform, held, roomId) ? [held] : []),
  ]
  const emails = [...new Set(sessions.flatMap((session) => coHostsOf(session, roomId, heldId)))].toSorted()
  const before = room.sessionCoHosts ?? []
  if (emails.join() === before.join()) return
  records.of(ROOMS).update(roomId, { sessionCoHosts: emails })
  const isInOne = (email: string) => before.includes(email) !== emails.includes(email)
  for (const email of new Set([...before, ...emails].filter(isInOne))) {
    const user = records.of(USERS).find({ email })
    if (user) events.announce('access.changed', room.ownerId ?? '', { userId: user.id })
  }
}

/** Keeps the rights of invited co-hosts in step with the sessions and with what their rooms hold. */
export function followCoHosts(platform: Platform) {
  const { events } = platform
  events.on(['room.event-changed', 'room.ended'], ({ data }) => settleCoHosts(platform, textOf(data.roomId)))
  events.on(['record.created', 'record.updated'], ({ data }) => {
    const session = data.kind === 'scheduled-meeting' ? sessionsIn(platform).get(textOf(data.id)) : null
    for (const roomId of new Set([textOf(session?.roomId), textOf(session?.ownRoomId)]))
      settleCoHosts(platform, roomId)
  })
}
