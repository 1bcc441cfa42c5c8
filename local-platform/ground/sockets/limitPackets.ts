import type { Socket } from 'socket.io'

type Connection = Socket['conn']

/**
 * The transport of pages whose network allows no WebSocket. They send packets by ordinary requests.
 */
interface Polling {
  onData: (payload: string) => void
}

const BETWEEN_PACKETS = '\u001E'

function holdsMoreThan(payload: string, most: number): boolean {
  let packets = 1
  for (let at = payload.indexOf(BETWEEN_PACKETS); at >= 0 && packets <= most; packets += 1)
    at = payload.indexOf(BETWEEN_PACKETS, at + 1)
  return packets > most
}

/**
 * One request may contain millions of packets, which are all read at once. That would block
 * everybody for half a minute, or fill the memory. Connections that send more than `most` are
 * closed before anything is read.
 */
export function limitPayloads(connection: Connection, most: number) {
  const { transport } = connection
  if (transport.name !== 'polling') return
  const polling = transport as unknown as Polling
  const read = polling.onData.bind(polling)
  polling.onData = (payload) => (holdsMoreThan(payload, most) ? connection.close(true) : read(payload))
}

/** A page opens one socket for each namespace. */
const MAX_OPENED = 10
/** The first character of a packet that opens a socket. */
const OPENING = '0'

/**
 * Limits how many sockets a connection opens. Opening one costs as much as a hundred events, and
 * nothing else limits it.
 */
export function limitOpenings(connection: Connection) {
  let count = 0
  connection.on('data', (data?: string | Buffer) => {
    if (typeof data !== 'string' || !data.startsWith(OPENING)) return
    count += 1
    if (count > MAX_OPENED) connection.close(true)
  })
}
