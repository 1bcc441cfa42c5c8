import type { Fault } from '../ground/faults'
import type { LivePlatform } from './live'
import type { LiveRoom } from './rooms/liveRoom'
import { goOnWith } from './session/goOnWith'
import { startSession } from './session/runSession'
import { waitingRoomOf } from './waiting-room/waitingRoomOf'

/**
 * What tests can do to live rooms, as faults with a "switch". Those that name a `room` or a `participantId` mean only
 * them; without a name everybody is meant.
 */
const ACTIONS: Record<string, (live: LivePlatform, fault: Fault) => void> = {
  /** Sends any `event` with any `payload`. */
  'room.send': (live, fault) => {
    for (const socket of socketsOf(live, fault)) socket.emit(String(fault.event), fault.payload)
  },

  /** Closes connections from the server's side; with `abrupt` as if the network had gone. */
  'room.close': (live, fault) => {
    for (const socket of socketsOf(live, fault)) {
      if (fault.abrupt === true) socket.conn.close()
      else socket.disconnect()
    }
  },

  /** The server asks pages to move, with a `handoff` or without, for a `reason`. */
  'room.drain': (live, fault) => {
    const { handoff = false, reason } = fault
    for (const socket of socketsOf(live, fault)) socket.emit('server:draining', { handoff, reason })
  },

  /** A new session for the people in the room. */
  'room.restart-session': (live, fault) => {
    for (const room of roomsOf(live, fault)) {
      const { state } = room
      if (!state) continue
      const all = { staying: [...room.participants.values()], mayReturn: () => false }
      goOnWith(live, room, all, () => startSession(live, room, state))
    }
  },
}

/** The room service is down for as long as this switch is on. */
const PAUSE = 'room.pause'
/** Refuses connections with a `code`; with `onlySignedIn` those that carry a session token. */
const REFUSE_HANDSHAKE = 'room.refuse-handshake'

export function installRoomSwitches(live: LivePlatform) {
  const { faults, sockets } = live.platform
  let paused: Fault | undefined
  faults.onChange(() => {
    for (const fault of faults
      .list()
      .filter((one) => one.switch !== undefined && Object.hasOwn(ACTIONS, one.switch))) {
      // An action happens once, when it is asked for.
      fault.times = 1
      faults.switched(String(fault.switch), (one) => one === fault)
      ACTIONS[String(fault.switch)]?.(live, fault)
    }
    const pause = faults.list().find((fault) => fault.switch === PAUSE)
    if (pause !== paused) setPaused(live, pause)
    paused = pause
  })

  sockets.use((socket, next) => {
    const isMeant = ({ onlySignedIn }: Fault) => onlySignedIn !== true || Boolean(socket.handshake.auth.token)
    const fault = faults.switched(REFUSE_HANDSHAKE, isMeant)
    if (!fault) return next()
    next(Object.assign(new Error('This fault was asked for.'), { data: { code: fault.code } }))
  })
}

/** With `linkOnly` the rooms go on, and pages only hear that their link to them is paused. */
function setPaused(live: LivePlatform, pause: Fault | undefined) {
  const isLinkOnly = pause?.linkOnly === true
  live.isPaused = pause !== undefined && !isLinkOnly
  live.platform.sockets.emit('realtime:status', {
    adapterEnabled: true,
    adapterHealthy: !pause,
    roomLinkPaused: Boolean(pause),
    roomUnavailable: live.isPaused,
  })
}

const roomsOf = (live: LivePlatform, { room }: Fault): LiveRoom[] =>
  live.rooms.all().filter(({ key }) => room === undefined || key === room)

function socketsOf(live: LivePlatform, fault: Fault) {
  if (fault.room === undefined && fault.participantId === undefined) {
    return [...live.platform.sockets.sockets.sockets.values()]
  }
  const isMeant = (id: string) => fault.participantId === undefined || id === fault.participantId
  return roomsOf(live, fault).flatMap((room) => {
    const { entries, managers } = waitingRoomOf(room)
    const people = [...room.participants.values()].filter(({ person }) => isMeant(person.participantId))
    const guests = [...entries.values()].filter(({ guest }) => isMeant(guest.odId))
    const hosts = [...managers.values()].filter(({ hostId }) => isMeant(hostId))
    return [...people, ...guests, ...hosts].flatMap(({ socket }) => socket ?? [])
  })
}
