import type { Socket } from 'socket.io'
import { type Packet, sizeOf } from './answerFirst'
import { cutOff, type SharedMemory } from './shareMemory'

/** In characters. Far more than a slow phone is behind. */
const MAX_UNREAD = 32_000_000

const sum = (packets: readonly Packet[]) => packets.reduce((size, packet) => size + sizeOf(packet), 0)
/** Notices to many people share one copy, so they hardly need memory. */
const isOwnCopy = ({ options }: Packet) => !options?.preEncoded

/**
 * Answers stay in memory until the other side reads them. This closes connections that request a
 * lot but don't read it.
 */
export function closeWhenUnread(connection: Socket['conn'], memory: SharedMemory, most = MAX_UNREAD) {
  let unread = 0
  const add = (size: number, ofOwnCopies: number) => {
    unread += size
    memory.add(connection, ofOwnCopies)
    if (unread > most) cutOff(connection)
  }
  connection.on('packetCreate', (packet: Packet) =>
    add(sizeOf(packet), isOwnCopy(packet) ? sizeOf(packet) : 0),
  )
  connection.on('flush', (packets: Packet[]) => {
    const [size, ofOwnCopies] = [sum(packets), sum(packets.filter(isOwnCopy))]
    connection.transport.once('drain', () => add(-size, -ofOwnCopies))
  })
}
