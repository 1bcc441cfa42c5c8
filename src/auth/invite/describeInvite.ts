import type { Translate } from '@/lib/language/translate'
import type { TeamInviteDetails } from './fetchInvite'

function describeRooms(rooms: readonly string[], t: Translate): string {
  const [first = '', second = ''] = rooms
  if (rooms.length === 0) return t('selected rooms')
  if (rooms.length === 1) return first
  const named = `${first}, ${second}`
  return rooms.length === 2 ? named : t('{rooms}, +{count} more', { rooms: named, count: rooms.length - 2 })
}

/** A role's name as it stands inside a sentence, where languages may write it in another form. */
function describeRole(isAdmin: boolean, t: Translate): string {
  const inSentence = isAdmin ? t('role|Admin') : t('role|Co-host')
  if (!inSentence.startsWith('role|')) return inSentence
  return isAdmin ? t('Admin') : t('Co-host')
}

/** What the invited person may do: their role, and for which rooms. */
export function describeInvite(
  { role, allRooms, assignedRooms = [] }: TeamInviteDetails,
  t: Translate,
): string {
  const isAdmin = role === 'admin'
  const values = {
    role: describeRole(isAdmin, t),
    rooms: allRooms ? t('all rooms') : describeRooms(assignedRooms, t),
  }
  return isAdmin
    ? t('As an {role} with access to {rooms}', values)
    : t('As a {role} with access to {rooms}', values)
}
