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

/** Takes the next portion off a long list, without moving all the rest each time. */
class Backlog {
  #packets: Packet[] = []
  #taken = 0

  get isEmpty(): boolean {
    return this.#taken === this.#packets.length
  }

  add = (packet: Packet) => this.#packets.push(packet)

  take(most: number): Packet[] {
    const packets = this.#packets
    const from = this.#taken
    let [size, to] = [0, from]
    for (let next = packets[to]; next && (size < most || isBinary(next)); next = packets[to]) {
      size += sizeOf(next)
      to += 1
    }
    this.#taken = to
    const portion = packets.slice(from, to)
    // Frees what was taken now and then, because each time would move the rest.
    if (to > packets.length / 2) {
      this.#packets = packets.slice(to)
      this.#taken = 0
    }
    return portion
  }
}

/**
 * If much has piled up for a page, its answers go first, and the rest follows in portions. A crowd
 * may send more than a host's connection carries. Without an answer, the host could neither lock the
 * room nor put anybody out, and without a ping the connection would count as lost.
 */
export function answerFirst(connection: Socket['conn']) {
  const line = connection as unknown as { writeBuffer: Packet[] }
  const backlog = new Backlog()
  /** How many packets of the next flush are the next portion, and not new. */
  let prepared = 0
  const prepareNext = () => {
    const next = backlog.take(PORTION)
    prepared = next.length
    // The connection has just begun a new list.
    line.writeBuffer = [...next, ...line.writeBuffer]
  }
  connection.on('flush', (packets: Packet[]) => {
    const isLate = prepared > 0
    const isMuch = isLate || packets.reduce((sum, packet) => sum + sizeOf(packet), 0) >= MUCH
    if (connection.transport.name !== 'websocket' || !isMuch) return
    const fresh = packets.splice(prepared)
    prepared = 0
    // A connection that is closing sends only once more.
    if (connection.readyState !== 'open') {
      for (const packet of [...backlog.take(Infinity), ...fresh]) packets.push(packet)
      return
    }
    // The binary parts of a message follow it at once, also if the message itself has already gone.
    const nextAt = isLate ? 0 : fresh.findIndex((packet) => !isBinary(packet))
    const begun = fresh.splice(0, nextAt)
    const urgent = fresh.filter(isUrgent)
    for (const packet of fresh) if (!isUrgent(packet)) backlog.add(packet)
    const portion = isLate ? packets.splice(0) : backlog.take(PORTION)
    for (const packet of [...begun, ...urgent, ...portion]) packets.push(packet)
    if (!backlog.isEmpty) connection.once('drain', prepareNext)
  })
}
