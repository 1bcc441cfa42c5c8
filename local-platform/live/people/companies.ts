import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { isOfOtherAppointment, type PersonId } from './recognise'

/** People who are with the hosts together. */
export interface Company {
  /**
   * They get nothing that was shown or drawn before this. 0 for the first ones, who also get what was
   * prepared.
   */
  since: number
  people: readonly PersonId[]
}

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
 * Whether somebody is the present patient or guest, or has come along. A patient who has come to another
 * appointment may still be there to say goodbye.
 */
export const isOfCompany = (state: RoomState, person: PersonId): boolean =>
  companyIn(state)?.people.includes(person) === true &&
  !isOfOtherAppointment(state.attendance[person] ?? {}, state.currentVisit ?? {})

/** When the running visit or talk began, in any room. 0 for the first one of a session. */
export const companySince = ({ state }: LiveRoom): number => (state && companyIn(state)?.since) ?? 0
