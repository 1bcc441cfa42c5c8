/** Who enters which room, as the page knows it. */
export interface RoomInputs {
  /** Empty: there is no room, and nothing connects. */
  meetingId: string
  participantId: string
  agoraUid: string | number
  participantName: string
  participantEmail?: string | null
  accountUserId?: string | null
  registrationToken?: string | null
  /** Lets a recorder page in without an admission grant. */
  recorderReadyToken?: string
  /** The room under which a new name of this person is remembered; the meeting itself when absent. */
  displayNameRoomKey?: string
  /** A claim that the room checks. */
  isHost?: boolean
  sessionName?: string
  sessionType?: string | null
  eventType?: string | null
  /** The scheduled occurrence that the page belongs to, and the one that it launches. */
  scheduledMeetingId?: string | null
  launchScheduledMeetingId?: string | null
  /** The room sends this person back to the waiting room. */
  onWaitingRoomRequired?: () => void
  /** The room's session has another type now. */
  onRoomTypeSaved?: (sessionType: string) => void
  /** A new session began. */
  onSitting?: (session: { sessionId: string; startedAt: number }) => void
}
