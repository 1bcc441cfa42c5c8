import { People } from '@/audience/people/People'
import { WaitingGuests } from '@/audience/people/waiting/WaitingGuests'
import { studioPart } from '../../state/studioPart'
import { webinarViewersOf } from './webinarViewers'

/** The room's people, and what is being done to them. */
export const peopleOf = studioPart((studio) => {
  const { room, media, role } = studio
  return new People({ room, media, role, webinarViewers: webinarViewersOf(studio) })
})

/** The host's dealings with those who wait. */
export const waitingGuestsOf = studioPart(({ waitingRoom }) => new WaitingGuests(waitingRoom))
