import { getHeapStatistics } from 'node:v8'
import type { Socket } from 'socket.io'
import { largestFirst } from '../largestFirst'
import { type Packet, sizeOf } from './answerFirst'

type Connection = Socket['conn']

/** In characters. Far more than a slow phone is behind. */
const MAX_UNREAD = 32_000_000
/** The limit for all pages together: a quarter of the memory that the platform may use. */
const MAX_UNREAD_OF_ALL = getHeapStatistics().heap_size_limit / 4

/** Frees the memory at once. An orderly end would wait until the page has read everything. */
function cutOff(connection: Connection) {
  const { socket: line } = connection.transport as { socket?: { terminate: () => void } }
  if (line) line.terminate()
  else connection.close(true)
}

/**
 * What is sent stays in memory until the other side reads it. This closes connections that request
 * a lot but don't read it. If all of them together need too much, they are closed at the address
 * that needs the most.
 */
export function closeWhenUnread(most = MAX_UNREAD, mostOfAll = MAX_UNREAD_OF_ALL) {
  /** By connection, without notices to many people, which share one copy. */
  const copies = new Map<Connection, number>()
  let ofAll = 0
  const addCopy = (connection: Connection, size: number) => {
    const before = copies.get(connection)
    if (before === undefined) return
    copies.set(connection, before + size)
    ofAll += size
  }
  const forget = (connection: Connection) => {
    ofAll -= copies.get(connection) ?? 0
    copies.delete(connection)
  }
  const makeSpace = () => {
    for (const connection of largestFirst(copies, ({ remoteAddress }) => remoteAddress)) {
      if (ofAll <= mostOfAll) return
      forget(connection)
      cutOff(connection)
    }
  }

  return (connection: Connection) => {
    let unread = 0
    copies.set(connection, 0)
    connection.once('close', () => forget(connection))
    connection.on('packetCreate', (packet: Packet) => {
      unread += sizeOf(packet)
      if (!packet.options?.preEncoded) addCopy(connection, sizeOf(packet))
      if (unread > most) cutOff(connection)
      else if (ofAll > mostOfAll) makeSpace()
    })
    connection.on('flush', (packets: Packet[]) => {
      const sum = (some: Packet[]) => some.reduce((size, packet) => size + sizeOf(packet), 0)
      const size = sum(packets)
      const ofCopies = sum(packets.filter(({ options }) => !options?.preEncoded))
      connection.transport.once('drain', () => {
        unread -= size
        addCopy(connection, -ofCopies)
      })
    })
  }
}
