import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { isOfOtherAppointment, personAt, type PersonId } from './recognise'

/** People who are with the hosts together. */
export interface Company {
  /**
   * They get nothing that was shown or drawn before this. 0 for the first ones, who also get what was
   * prepared.
   */
  since: number
  people: readonly PersonId[]
  /** How the session is called with them. */
  name: string
  /** The event or appointment for which they are here, as far as the room knows. */
  eventId: string | null
}

/** It is called as pages show the session by then, until `sessionName.ts` names it. */
export const newCompany = (
  { sessionName: name, eventId }: RoomState,
  since: number,
  people: readonly PersonId[],
): Company => ({ since, people, name, eventId })

export const withPerson = <Of extends Company>(company: Of, person: PersonId): Of => ({
  ...company,
  people: [...new Set([...company.people, person])],
})

/** The people who are with the hosts now, or were last. A class may follow a doctor's patients. */
export function companyIn({ currentVisit, talks }: RoomState): Company | undefined {
  const talk = talks?.at(-1)
  return currentVisit && currentVisit.since >= (talk?.since ?? 0) ? currentVisit : talk
}

/**
 * How the session is called for somebody who is or was there, and for what is kept of the present company. `sessionName` may
 * be meant for those who come next.
 */
export function nameFor(state: RoomState, participantId?: string | null): string {
  const company = companyIn(state)
  const person = personAt(state, participantId ?? undefined)
  // All who come to an audience are one company. Otherwise, the next guest may have come while somebody's connection is lost.
  const own = company?.people.length
    ? state.talks?.findLast(({ people }) => people.includes(person))
    : company
  if (own) return own.name
  // After a call, those who only watch a live stream begin no company.
  if (state.sessionType !== 'meeting') return state.sessionName
  return company?.name ?? state.sessionName
}

export function changeCompany(state: RoomState, changes: Partial<Company>) {
  const { currentVisit, talks } = state
  const since = companyIn(state)?.since
  const talk = talks?.at(-1)
  // In a doctor's personal room, the same company is in both.
  if (currentVisit?.since === since) state.currentVisit = currentVisit && { ...currentVisit, ...changes }
  if (talk && talk.since === since) state.talks = talks?.with(-1, { ...talk, ...changes })
}

/**
 * Whether somebody is the present patient or guest, or has come along. A patient who has come to another
 * appointment may still be there to say goodbye.
 */
export const isOfCompany = (state: RoomState, person: PersonId): boolean =>
  companyIn(state)?.people.includes(person) === true &&
  !isOfOtherAppointment(state.attendance[person] ?? {}, state.currentVisit ?? {})

/** When the running visit or talk began, in any room. 0 for the first one of a session. */
export const companySince = ({ state }: LiveRoom): number => (state && companyIn(state)?.since) ?? 0
