export interface SocketAuthSource {
  /** The token to offer now; null when there is none or when the server refused it. */
  current: () => string | null
  /** Called by the socket client at each handshake. */
  auth: (offer: (credentials: { token?: string }) => void) => void
  /** The token of the last handshake. */
  lastSent: () => string | null
  /** Never offers that token again; false when the last handshake carried none. */
  rejectLastSent: () => boolean
}

/** Offers the session token in handshakes, but never one that the server refused: its owner then enters as a guest. */
export function createSocketAuthSource(getToken: () => string | null | undefined): SocketAuthSource {
  let sent: string | null = null
  let rejected: string | null = null

  const current = () => {
    const token = getToken() || null
    return token === rejected ? null : token
  }
  return {
    current,
    auth(offer) {
      sent = current()
      offer(sent === null ? {} : { token: sent })
    },
    lastSent: () => sent,
    rejectLastSent() {
      if (sent === null) return false
      rejected = sent
      sent = null
      return true
    },
  }
}
