import { io, type Socket } from 'socket.io-client'
import {
  type JoinedChannel,
  type JoinRequest,
  MEDIA_NAMESPACE,
  type MediaNews,
  type MediaRefusal,
  type MediaRequests,
} from '@protocol/mediaSignaling'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { MediaError } from '../../mediaErrors'

interface SignalingEvents {
  /** Asked at each connection. Returns the client's whole state, so nothing else is sent again. */
  describeSelf: () => JoinRequest
  onEntered: (channel: JoinedChannel) => void
  onRefused: (error: MediaError) => void
  onLost: () => void
  news: MediaNews
}

const LEAVE_ANSWER_MS = 1_000

const toMediaError = ({ code, message }: MediaRefusal) => new MediaError(code, message)

/** The connection of one client to the platform. It comes back by itself until it is closed. */
export class SignalingConnection {
  readonly #socket: Socket<MediaNews, MediaRequests>

  constructor({ describeSelf, onEntered, onRefused, onLost, news }: SignalingEvents) {
    const address = new URL(MEDIA_NAMESPACE, new URL(API_BASE_URL, window.location.href))
    this.#socket = io(address.href, {
      forceNew: true,
      // Some office networks let no WebSocket through.
      transports: ['websocket', 'polling'],
      tryAllTransports: true,
      reconnectionDelay: 250,
      reconnectionDelayMax: 1_000,
    })
    this.#socket.on('connect', () => {
      this.#socket.emitWithAck('join', describeSelf()).then(
        (answer) => (answer.ok ? onEntered(answer) : onRefused(toMediaError(answer))),
        // The connection broke meanwhile; the next one asks again.
        () => undefined,
      )
    })
    this.#socket.on('disconnect', onLost)
    for (const [name, listener] of Object.entries(news)) this.#socket.on(name as keyof MediaNews, listener)
  }

  /** Tells the platform a new state. If the connection breaks, the next one starts with it. */
  async tell<Name extends 'renew-token' | 'set-role' | 'send' | 'receive'>(
    name: Name,
    state: Parameters<MediaRequests[Name]>[0],
  ): Promise<void> {
    if (!this.#socket.connected) return
    const ask = this.#socket.emitWithAck.bind(this.#socket) as unknown as (
      event: Name,
      content: typeof state,
    ) => Promise<{ ok: true } | MediaRefusal>
    const answer = await ask(name, state).catch(() => null)
    if (answer && !answer.ok) throw toMediaError(answer)
  }

  handshake: MediaRequests['handshake'] = (to, step) => {
    if (this.#socket.connected) this.#socket.emit('handshake', to, step)
  }

  /** Ignores the platform's last messages, because the client may already be joining again. */
  async leave(): Promise<void> {
    this.#socket.removeAllListeners()
    if (this.#socket.connected) {
      await this.#socket
        .timeout(LEAVE_ANSWER_MS)
        .emitWithAck('leave')
        .catch(() => undefined)
    }
    this.close()
  }

  close() {
    this.#socket.removeAllListeners()
    this.#socket.disconnect()
  }
}
