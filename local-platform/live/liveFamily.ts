import type { Family } from '../platform'
import { lookupRoute } from './doors/lookupRoute'
import { roomPasswordRoutes } from './doors/roomPassword'
import { snapshotRoute } from './doors/snapshotRoute'
import { tokenRoutes } from './doors/tokenRoutes'
import { liveOf } from './live'
import { closeWhenEmpty, keepPlaceForAWhile } from './people/leaveRoom'
import { answerConnection } from './socket/connection'
import { answerRoomRequests } from './socket/roomSocket'
import type { Handlers } from './socket/seat'

const HANDLERS: Handlers = {}

/** The live rooms: their doors, and the socket that keeps everybody in step. */
export const liveFamily: Family = {
  routes(api, platform) {
    const live = liveOf(platform)
    lookupRoute(api, live)
    roomPasswordRoutes(api, live)
    tokenRoutes(api, live)
    snapshotRoute(api, live)

    // After a restart everybody has a while to come back.
    live.rooms.onRestored = (room) => {
      for (const place of room.places.values()) keepPlaceForAWhile(live, room, place)
      closeWhenEmpty(live, room)
    }
    platform.sockets.on('connection', (socket) => {
      answerConnection(live, socket)
      answerRoomRequests(live, socket, HANDLERS)
    })
  },
}
