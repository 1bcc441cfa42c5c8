import type {
  AdmissionResponse,
  WaitingGuest,
  WaitingList,
  WaitingRoomMessage,
} from '@protocol/room/waitingRoom'
import type { Socket } from 'socket.io'

export interface WaitingEntry {
  guest: WaitingGuest
  /** Null while the link is lost; the place is kept for a moment. */
  socket: Socket | null
  messages: WaitingRoomMessage[]
  /** What a host has decided; it stands until the guest asks again. */
  decision: AdmissionResponse | null
}

export interface WaitingManager {
  socket: Socket
  hostId: string
  /** Asked before each message: a co-host may have lost the rights meanwhile. */
  mayManage: () => boolean
}

/** Who waits before one room, and who decides about them. */
export class WaitingRoom {
  readonly entries = new Map<string, WaitingEntry>()
  readonly managers = new Map<string, WaitingManager>()
  /** What the guests were last told. */
  wasHostOnline = false
  #revision = 0

  /** Those who wait or are on their way in; the denied are off the list. */
  list = (): WaitingList => ({
    waitingList: [...this.entries.values()]
      .filter(({ decision }) => decision === null || decision.admitted)
      .map(({ guest, messages }) => ({ ...guest, messageCount: messages.length })),
    revision: this.#revision,
  })

  chats = () => Object.fromEntries([...this.entries].map(([odId, { messages }]) => [odId, messages]))

  /** Tells all hosts the new list, and numbers it. */
  changed(type: 'joined' | 'left' | 'changed') {
    this.#revision += 1
    this.tellManagers('waiting-room-update', { type, ...this.list() })
  }

  tellManagers(event: string, notice: object, except?: Socket) {
    for (const [id, { socket, mayManage }] of this.managers) {
      if (!mayManage()) {
        this.managers.delete(id)
        socket.emit('waiting-room-access-denied', { retryable: false })
      } else if (socket !== except) socket.emit(event, notice)
    }
  }
}
