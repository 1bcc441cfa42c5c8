/*
 * Opens one room client for a seat, publishes the live value built from it through the context,
 * and hands later props to that same client until the meeting, participant or uid changes.
 */
import { useEffect, useState, type ReactNode } from 'react'
import type { Live } from '@/lib/live/Live'
import { createMeetingStateSource, type MeetingStateValue } from './client/MeetingStateValue'
import { RoomClient } from './client/RoomClient'
import type { RoomInputs } from './client/RoomInputs'
import { MeetingStateContext } from './MeetingStateContext'

interface OpenRoom {
  readonly key: string
  readonly client: RoomClient
  readonly source: Live<MeetingStateValue>
}

const keyOf = ({ meetingId, participantId, agoraUid }: RoomInputs) =>
  JSON.stringify([meetingId, participantId, String(agoraUid)])

function openRoom(inputs: RoomInputs): OpenRoom {
  const client = new RoomClient(inputs)
  return { key: keyOf(inputs), client, source: createMeetingStateSource(client) }
}

export interface MeetingStateProviderProps extends RoomInputs {
  children: ReactNode
}

/** Keeps the page in its live room, and offers the room to every screen below. Another seat is another room. */
export function MeetingStateProvider({ children, ...inputs }: MeetingStateProviderProps) {
  const [held, setHeld] = useState(() => openRoom(inputs))
  const room = held.key === keyOf(inputs) ? held : openRoom(inputs)
  if (room !== held) setHeld(room)

  useEffect(() => room.client.updateInputs(inputs))
  // Runs after `updateInputs`, so the client starts with the current props. `hold` returns its own
  // release, which serves as the cleanup: a new room or an unmount lets go of the old client.
  useEffect(() => room.client.hold(), [room])
  return <MeetingStateContext value={room.source}>{children}</MeetingStateContext>
}
