import { breakoutChannelName } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { createLive, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { emitRoomRequest } from '@/realtime/room/delivery/emitRoomRequest'
import { readActiveBreakoutState, type ActiveBreakoutState } from './activeBreakoutState'

/** What a host wrote to the rooms. */
export interface HostBreakoutMessage {
  id: number
  message: string
}

/** One page's side of the breakout rooms: where it is, what runs, and what the host wrote. */
export class Breakouts {
  readonly room: Live<MeetingStateValue>
  readonly #active = createLive<ActiveBreakoutState | null>(null)
  readonly #channel = createLive<string | null>(null)
  readonly #visited = createLive<string | null>(null)
  readonly #messages = createLive<readonly HostBreakoutMessage[]>([])
  /** The running session; null while no rooms are open. */
  readonly active: Live<ActiveBreakoutState | null> = this.#active
  /**
   * The media channel in which this page belongs; null in the main room. A room that the host
   * visits counts more than the one that they are assigned to.
   */
  readonly channel: Live<string | null> = this.#channel
  /** The id of the room that this host visits. */
  readonly hostCurrentRoom: Live<string | null> = this.#visited
  readonly messages: Live<readonly HostBreakoutMessage[]> = this.#messages
  #ownRoomId: string | null = null
  #messageCount = 0

  constructor(room: Live<MeetingStateValue>) {
    this.room = room
  }

  /** Follows the session until the signal aborts. */
  follow(signal: AbortSignal): void {
    let last: Partial<MeetingStateValue> = {}
    const onMessage = ({ message }: { message: string }) =>
      this.#messages.update((messages) => [...messages, { id: ++this.#messageCount, message }])
    const onChange = () => {
      const [before, now] = [last, this.room.get()]
      last = now
      if (now.socket !== before.socket) {
        before.socket?.off('breakout:broadcast-message', onMessage)
        now.socket?.on('breakout:broadcast-message', onMessage)
      }
      if (now.breakoutSession !== before.breakoutSession) this.#takeSession()
    }
    const unsubscribe = this.room.subscribe(onChange)
    signal.addEventListener('abort', () => {
      unsubscribe()
      last.socket?.off('breakout:broadcast-message', onMessage)
    })
    onChange()
  }

  /** Moves the host into an open room. */
  readonly handleJoinBreakoutRoom = (roomId: string): void => {
    if (roomId !== this.#visited.get() && this.#isOpen(roomId)) this.#visit(roomId)
  }

  /** Ends the host's visit. */
  readonly handleLeaveBreakoutRoom = (): void => {
    if (this.#visited.get()) this.#visit(null)
  }

  /** Takes this person out of their breakout room. Guests may do that only while no host is there. */
  readonly handleReturnToMainRoom = async (): Promise<void> => {
    const { socket, meetingId = '', agoraUid, participantId, participantName } = this.room.get()
    const { ok, error } = await emitRoomRequest(socket, 'breakout:assign-participant', {
      meetingId,
      odId: String(agoraUid || participantId),
      odName: participantName ?? '',
      roomId: null,
    })
    if (!ok) toast.error(error)
  }

  readonly dismissMessage = (id: number): void =>
    this.#messages.update((messages) => messages.filter((message) => message.id !== id))

  #isOpen(roomId: string): boolean {
    const session = this.room.get().breakoutSession
    return session?.status === 'active' && session.rooms.some((one) => one.roomId === roomId && one.isActive)
  }

  #visit(roomId: string | null): void {
    this.#visited.set(roomId)
    this.room.get().emitBreakoutHostRoomTransition(roomId)
    this.#publish()
  }

  #takeSession(): void {
    const visited = this.#visited.get()
    if (this.room.get().breakoutSession?.status !== 'active') this.#visited.set(null)
    else if (visited && !this.#isOpen(visited)) this.#visit(null)
    this.#publish()
    this.#announceMove()
  }

  #publish(): void {
    const { breakoutSession: session, breakoutChannel: ownRoom } = this.room.get()
    const roomId = this.#visited.get() ?? ownRoom?.roomId ?? null
    this.#active.set(readActiveBreakoutState(session, roomId))
    this.#channel.set(session && roomId ? breakoutChannelName(session.meetingId, roomId) : null)
  }

  #describeEnd(): string {
    return this.#active.get()?.rooms.some(({ isActive }) => isActive)
      ? translate('Your breakout room has closed. Other rooms are still running.')
      : translate('The breakout session has ended.')
  }

  #announceMove(): void {
    const [leftId, ownRoom] = [this.#ownRoomId, this.room.get().breakoutChannel]
    this.#ownRoomId = ownRoom?.roomId ?? null
    if (!leftId && ownRoom) {
      toast(translate('Joining Breakout Room'), {
        description: ownRoom.roomName
          ? translate('Moving you to {roomName}.', { roomName: ownRoom.roomName })
          : translate('Moving you to your breakout room.'),
      })
    } else if (leftId && !ownRoom && !this.#visited.get()) {
      toast(translate('Returning to Main Room'), {
        description: this.#isOpen(leftId) ? undefined : this.#describeEnd(),
      })
    }
  }
}
