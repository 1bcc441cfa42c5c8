import type { Live } from '../live'
import { leaveRoom } from './leaveRoom'

/** Whose sign-in is ended, as by a new password, is out of the room at once: a thief must not listen on. */
export function endWithSignIn(live: Live) {
  live.platform.events.on('sign-in.ended', ({ data }) => {
    for (const room of live.rooms.all()) {
      const watching = [...room.audience.seats.values()].map(({ place }) => place)
      for (const place of [...room.places.values(), ...watching])
        if (place.signInId === data.signInId) leaveRoom(live, room, place, 'left')
    }
  })
}
