/*
 * Turns a refused entry into the title and the single action that the refusal screen shows, with
 * an optional line about asking again. The cases are tested in order and the first match wins: a
 * visit comes before the clinic wall, and the wall before the plain room codes. A code that
 * matches nothing falls through to the retry answer.
 */
import { CLINIC_ROOM_BUSY, telehealthRefusalTitle } from '@/entry/links/refusals/telehealthRefusals'
import { text } from '@/lib/language/translate'
import type { PassRefusal } from '../state/MediaAccess'

export interface RefusalWords {
  title: string
  /** The one thing that helps. */
  action: 'start-visit' | 'dashboard' | 'reload' | 'leave' | 'retry'
  /** Says that the page keeps asking by itself. */
  recheck?: string
}

/** What the refusal screen says and offers. */
export function describeRefusal({ code, visit, isClinicWall }: PassRefusal): RefusalWords {
  if (visit?.manager) return { title: text('Ready for a new visit?'), action: 'start-visit' }
  if (visit) return { title: text('Waiting for the clinic'), action: 'dashboard' }
  const whenFree = text('Checking again every 10 seconds. You will be taken in the moment it is free.')
  if (isClinicWall) {
    const title = telehealthRefusalTitle(code) ?? text('You do not have access to this room')
    // Spreading `false` adds no key, so `recheck` is absent for other codes on the clinic wall.
    return { title, action: 'dashboard', ...(code === CLINIC_ROOM_BUSY && { recheck: whenFree }) }
  }
  if (code === 'WEBINAR_OCCURRENCE_ACTIVE')
    return { title: text('Another session is using this room'), action: 'reload', recheck: whenFree }
  if (code === 'ROOM_NOT_STARTED') return { title: text('This room is turned off'), action: 'leave' }
  if (code === 'MEETING_LOCKED') {
    const recheck = text(
      'Checking again every 15 seconds. You will be let in the moment the host unlocks it.',
    )
    return { title: text('This room is locked'), action: 'leave', recheck }
  }
  return { title: text('Could not connect to the meeting'), action: 'retry' }
}
