import type { Socket } from 'socket.io'

/** What a connection sends. */
export interface Packet {
  /** "ping" and the like, which are the connection's own, or "message". */
  type: string
  data?: string | Buffer | ArrayBuffer
  /** `preEncoded` marks a part of a notice to many people. */
  options?: { preEncoded?: boolean }
}

/** In characters. A poor connection needs a second for this. */
const MUCH = 250_000
/** In characters. */
const PORTION = 64_000
/** The first character of an answer to one of the page's requests. */
const ANSWER = '3'

export const sizeOf = ({ data = '' }: Packet) => (data instanceof ArrayBuffer ? data.byteLength : data.length)
const isBinary = (packet?: Packet) => packet?.type === 'message' && typeof packet.data !== 'string'
const isUrgent = ({ type, data }: Packet) =>
  type !== 'message' || (typeof data === 'string' && data.startsWith(ANSWER))

/**
 * If much has piled up for a page, its answers go first, and the rest follows in portions. A crowd
 * may send more than a host's connection carries. Without an answer, the host could neither lock the
 * room nor put anybody out, and without a ping the connection would count as lost.
 */
export function answerFirst(connection: Socket['conn']) {
  connection.on('flush', (packets: Packet[]) => {
    // A connection that is closing sends only once more.
    if (connection.transport.name !== 'websocket' || connection.readyState !== 'open') return
    if (packets.reduce((sum, packet) => sum + sizeOf(packet), 0) < MUCH) return
    // The binary parts of a message follow it at once, also if the message itself has already gone.
    const nextAt = packets.findIndex((packet) => !isBinary(packet))
    const begun = packets.splice(0, nextAt)
    const waiting = packets.filter((packet) => !isUrgent(packet))
    const urgent = packets.filter(isUrgent)
    let [size, end] = [0, 0]
    for (; size < PORTION || isBinary(waiting[end]); end += 1) {
      const next = waiting[end]
      if (!next) break
      size += sizeOf(next)
    }
    packets.length = 0
    for (const packet of [...begun, ...urgent, ...waiting.slice(0, end)]) packets.push(packet)
    // The connection has just begun a new list.
    connection.once('drain', () => {
      const line = connection as unknown as { writeBuffer: Packet[] }
      line.writeBuffer = [...waiting.slice(end), ...line.writeBuffer]
    })
  })
}
