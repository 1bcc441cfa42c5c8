import type { Socket } from 'socket.io'

type Connection = Socket['conn']

/** What pages send by requests, where their network lets no WebSocket through. */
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
 * One request may hold millions of packets, and all of them are read in one go: nobody else would be heard for half a minute,
 * or the memory would be full. Whoever sends more than `most` is put out unread.
 */
export function limitPayloads(connection: Connection, most: number) {
  const { transport } = connection
  if (transport.name !== 'polling') return
  const polling = transport as unknown as Polling
  const read = polling.onData.bind(polling)
  polling.onData = (payload) => (holdsMoreThan(payload, most) ? connection.close(true) : read(payload))
}

/** A page has one for each namespace. */
const MOST_OPENED = 10
/** The first sign of what asks for one. */
const OPENING = '0'

/** To open a socket costs as much as a hundred events, and nothing else counts how many a connection has. */
export function limitOpenings(connection: Connection) {
  let count = 0
  connection.on('data', (data?: string | Buffer) => {
    if (typeof data !== 'string' || !data.startsWith(OPENING)) return
    count += 1
    if (count > MOST_OPENED) connection.close(true)
  })
}
