import type { Socket } from 'socket.io'

/** Far more than a slow phone is behind. */
const MAX_UNREAD_CHARACTERS = 32_000_000

/**
 * Answers stay in memory until the other side reads them. This closes connections that request a
 * lot but don't read it.
 */
export function closeWhenUnread(connection: Socket['conn'], most = MAX_UNREAD_CHARACTERS) {
  let unread = 0
  connection.on('packetCreate', ({ data }: { data?: string | Buffer }) => {
    unread += data?.length ?? 0
    if (unread > most) connection.close(true)
  })
  connection.on('flush', (packets: { data?: string | Buffer }[]) => {
    for (const { data } of packets) unread -= data?.length ?? 0
  })
}
