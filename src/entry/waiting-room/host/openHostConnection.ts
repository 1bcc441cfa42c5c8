/*
 * Opens a manager's socket and attaches what listens to it: the list, the access, the moves
 * between servers and the chats. They share one `HostConnection`, whose `life` ends with `leave`.
 * Notices flow from the socket into the store, and commands go out through `send`.
 */
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { getWarmHandoffCredentials } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import { installHandshakeRetry } from '@/realtime/room/socket/installHandshakeRetry'
import { createWaitingRoomSocket } from '../socket/createWaitingRoomSocket'
import type { WaitingRoomGateway } from '../socket/WaitingRoomGateway'
import type { Arrivals } from './Arrivals'
import { followHostMoves } from './followHostMoves'
import { followManagerAccess } from './followManagerAccess'
import { followWaitingList } from './followWaitingList'
import type { HostConnection } from './HostConnection'
import { sendHostCommand, type SendHostCommand } from './sendHostCommand'
import { appendChat, mergeChats } from './waitingChats'

interface Opening extends Pick<HostConnection, 'target' | 'store'> {
  arrivals: Arrivals
  isSoundOn: () => boolean
  gateway: WaitingRoomGateway
}

export interface OpenHostConnection extends HostConnection {
  readonly requestList: () => void
  readonly send: SendHostCommand
  /** Reconnects after the rate limiter cut the connection. */
  readonly reconnect: () => void
  readonly leave: () => void
}

export function openHostConnection({
  target,
  store,
  arrivals,
  isSoundOn,
  gateway,
}: Opening): OpenHostConnection {
  const { meetingId, hostId } = target
  const ending = new AbortController()
  const life = ending.signal
  const socket = createWaitingRoomSocket({ open: gateway.open })
  const connection: HostConnection = {
    target,
    store,
    socket,
    life,
    // The credentials are read at each join, so one after a reconnect carries those valid by then.
    // A move passes in its fresh connection; otherwise the join goes out on the main socket.
    join: (connection = socket) =>
      connection.emit('host-join', {
        meetingId,
        hostId,
        authToken: gateway.getAuthToken(),
        admissionGrant: getLiveAdmissionGrant(meetingId),
        warmHandoff: getWarmHandoffCredentials(meetingId),
      }),
  }
  // The order matters: access and moves both need the list, and moves need `isStopped`. It also
  // lets the list's listener run first, so the guests are in the store before `hasReceivedList`
  // turns true.
  const list = followWaitingList(connection, arrivals, isSoundOn)
  const access = followManagerAccess(connection, list)
  followHostMoves(connection, list, access.isStopped)
  followGuestChats(connection)
  const stopRetrying = installHandshakeRetry(socket, {
    label: 'WaitingRoomHost',
    // After a rate limit the page must not connect by itself; `reconnect` is the way back.
    shouldRetry: () => !life.aborted && !access.isStopped(),
  })

  const leave = () => {
    ending.abort()
    stopRetrying()
    socket.cancelReleaseMove?.()
    // Goes before the disconnect, so that the `disconnect` handler doesn't run and write to the
    // store.
    socket.removeAllListeners()
    socket.disconnect()
  }
  const send: SendHostCommand = (event, payload) => sendHostCommand(socket, event, payload)
  return { ...connection, send, requestList: list.request, reconnect: access.reconnect, leave }
}

/**
 * Files messages from both sides under the guest's id. A whole list is merged into what is held,
 * so lines received earlier survive it; a message without a guest's id is dropped.
 */
function followGuestChats({ socket, store }: HostConnection): void {
  socket.on('waiting-room-update', ({ type, chatsByParticipant }) => {
    if (type !== 'initial-list' || !chatsByParticipant) return
    store.change('chatsByParticipant', (held) => mergeChats(held, chatsByParticipant))
  })
  socket.on('waiting-room-chat-from-participant', ({ senderId, ...message }) => {
    if (senderId) store.change('chatsByParticipant', (held) => appendChat(held, senderId, message))
  })
  socket.on('waiting-room-chat-from-host', ({ targetOdId, ...message }) => {
    if (targetOdId) store.change('chatsByParticipant', (held) => appendChat(held, targetOdId, message))
  })
}
