import { idText } from '@protocol/fields'
import type { BreakoutPerson } from '../actions/RoomActions'

export interface OwnBreakout {
  odId: string
  odName: string
  role: string
}

/** Who goes into a room; null for somebody without an id. */
export function readOwnBreakout(person: BreakoutPerson | null | undefined): OwnBreakout | null {
  const odId = [person?.odId, person?.rawUid, person?.uid, person?.id].map(idText).find(Boolean)
  if (!person || !odId) return null
  return { odId, odName: person.name || person.full_name || 'Guest', role: person.role || 'participant' }
}
