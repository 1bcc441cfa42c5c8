import type { Server } from 'node:http'
import { type Namespace, Server as SocketServer, type Socket } from 'socket.io'
import { USUAL_EVENT_SIZE } from '@protocol/room/limits'
import type { SignIns } from '../../accounts/users/signIns'
import type { ActivityLog } from '../activityLog'
import type { Clock } from '../clock'
import type { EventBus } from '../events'
import type { Fault, Faults } from '../faults'
import { findExcess } from '../findExcess'
import { isAllowedOrigin } from '../http/allowOrigins'
import { shareSpace } from '../shareSpace'
import type { Records } from '../storage/records'
import { answerFirst } from './answerFirst'
import { noteClosedPage } from './closedPages'
import { closeWhenUnread } from './closeWhenUnread'
import { guardEvents } from './guardEvents'
import { limitOpenings, limitPayloads } from './limitPackets'
import { putOut } from './putOut'
import { shareMemory } from './shareMemory'
import { takeTurns } from './takeTurns'
import { watchForFlood } from './watchForFlood'
import { writeTogether } from './writeTogether'

interface SocketGround {
  records: Records
  signIns: SignIns
  events: EventBus
  log: ActivityLog
  faults: Faults
  clock: Clock
}

/** What a socket's `data` contains about its person. Both are missing for guests. */
interface SocketPerson {
  userId?: string
  signInId?: string
}

type PersonSocket = Socket<
  Record<string, never>,
  Record<string, (...values: unknown[]) => void>,
  object,
  SocketPerson
>

/** The size of the largest event, with a reserve. Connections that send more are closed. */
const LARGEST_PACKET_BYTES = 4_000_000
/**
 * The limit for ten seconds. A page sends far less, even while its pointer moves and draws and it
 * answers for its people.
 */
const MAX_EVENTS = 3_000
const MAX_CHARACTERS = 24_000_000
/**
 * The limit for all pages together. Pages that use ordinary requests have no permanent connection
 * that could be counted.
 */
const MAX_PAGES = 10_000
/** A page sends its session token in this. It stays in memory as long as the connection. */
const LARGEST_AUTH = 10_000

/** The socket group of all pages of one sign-in. */
export const roomOfSignIn = (signInId: string) => `sign-in:${signInId}`

/** The one socket server, on which rooms and other families add their events. */
export function openSockets(
  server: Server,
  { records, signIns, events, log, faults, clock }: SocketGround,
): SocketServer {
  const sockets = new SocketServer(server, {
    // Afterwards unknown upgrades are closed. Vite's hot reload uses the same server during
    // development, and answers at once.
    destroyUpgradeTimeout: 10_000,
    maxHttpBufferSize: LARGEST_PACKET_BYTES,
    cors: { origin: true, credentials: true },
    allowRequest: ({ headers }, answer) =>
      answer(null, headers.origin === undefined || isAllowedOrigin(headers.origin, headers.host)),
  })

  const guard = (namespace: Namespace) => {
    namespace.use(({ handshake }, next) =>
      findExcess(handshake.auth, LARGEST_AUTH) ? next(socketRefusal(null)) : next(),
    )
    // Added first, so that refused events are counted, too.
    countEvents(namespace)
    guardEvents(namespace, records)
  }
  guard(sockets.of('/'))
  sockets.on('new_namespace', guard)
  const { enter } = shareSpace(MAX_PAGES)
  sockets.engine.on('connection', (page: Socket['conn']) =>
    enter(page.remoteAddress, page, () => page.close(true)),
  )
  sockets.engine.on('connection', closeOnFlood)
  sockets.engine.on('connection', (page: Socket['conn']) => limitPayloads(page, MAX_EVENTS))
  sockets.engine.on('connection', limitOpenings)
  sockets.engine.on('connection', answerFirst)
  const memory = shareMemory()
  sockets.engine.on('connection', (page: Socket['conn']) => {
    memory.enter(page)
    takeTurns(page, memory)
    closeWhenUnread(page, memory)
  })
  sockets.engine.on('connection', writeTogether)
  sockets.engine.on('connection', noteClosedPage)

  sockets.use((socket: PersonSocket, next) => {
    const { token } = socket.handshake.auth
    if (!token) return next()
    // Pages can send any value here, and an error would end the platform.
    if (typeof token !== 'string') return next(socketRefusal(null))
    const signIn = signIns.find(token)
    if (!signIn) return next(socketRefusal(signIns.findAny(token)))
    socket.data.userId = signIn.userId
    socket.data.signInId = signIn.id
    next()
  })

  sockets.on('connection', (socket: PersonSocket) => {
    if (socket.data.signInId) void socket.join(roomOfSignIn(socket.data.signInId))
    socket.use((packet, next) => {
      const [event, ...values] = packet
      log.add({ at: clock.isoNow(), on: event, socket: socket.id, content: values.filter(isNoFunction) })
      const fault = faults.strike(event)
      if (!fault) return next()
      setTimeout(() => playSocketFault(socket, fault, packet, next), fault.delayMs ?? 0)
    })
  })

  events.on('sign-in.ended', ({ ownerId, data }) => {
    const reason = data.reason === 'account_deletion' ? 'account_deletion' : 'signed_out'
    const notice = { reason, userId: ownerId, ...(data.details as object) }
    const { rooms } = sockets.of('/').adapter
    for (const room of (data.signInIds as string[]).map(roomOfSignIn).filter((one) => rooms.has(one))) {
      sockets.to(room).emit('meeting-state:force-disconnect', notice)
      sockets.in(room).disconnectSockets(true)
    }
  })
  return sockets
}

function closeOnFlood(connection: Socket['conn']) {
  const isFlood = watchForFlood(MAX_CHARACTERS)
  // The binary parts of an event stay in memory until the last one has arrived. Pages send only
  // short sounds by them.
  const isTooLong = (data?: string | Buffer) => Buffer.isBuffer(data) && data.length > USUAL_EVENT_SIZE
  // A packet may be empty.
  connection.on('data', (data?: string | Buffer) => {
    if (isFlood(data?.length) || isTooLong(data)) connection.close(true)
  })
}

function countEvents(namespace: Namespace) {
  namespace.use((socket: PersonSocket, next) => {
    const isFlood = watchForFlood(MAX_EVENTS)
    socket.use((_, pass) => (isFlood() ? putOut(socket) : pass()))
    next()
  })
}

const isNoFunction = (value: unknown) => typeof value !== 'function'

function socketRefusal(endedSignIn: object | null): Error {
  const code = endedSignIn ? 'SOCKET_SESSION_REVOKED' : 'INVALID_SOCKET_SESSION'
  return Object.assign(new Error('Please sign in again.'), { data: { code } })
}

/** A refused event is acknowledged as such and not carried out; one with a lost answer is. */
function playSocketFault(socket: PersonSocket, fault: Fault, packet: unknown[], next: () => void) {
  const last = packet.length - 1
  const acknowledge = packet[last]
  if (fault.status !== undefined || fault.code !== undefined) {
    const { code, message = 'This fault was asked for.' } = fault
    if (typeof acknowledge === 'function') {
      acknowledge({ ok: false, success: false, code, reason: code, message })
    }
    return
  }
  if (typeof acknowledge === 'function') {
    const { loseAnswer, answerLateMs } = fault
    if (loseAnswer) packet[last] = () => (loseAnswer === 'cut' ? socket.disconnect(true) : undefined)
    else if (answerLateMs) packet[last] = (answer: unknown) => setTimeout(acknowledge, answerLateMs, answer)
  }
  next()
}
