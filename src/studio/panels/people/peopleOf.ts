import { People } from '@/audience/people/People'
import { WaitingGuests } from '@/audience/people/waiting/WaitingGuests'
import { studioPart } from '../../state/studioPart'

/** The room's people, and what is being done to them. */
export const peopleOf = studioPart(({ room, media, role }) => new People({ room, media, role }))

/** The host's dealings with those who wait. */
export const waitingGuestsOf = studioPart(({ waitingRoom }) => new WaitingGuests(waitingRoom))
