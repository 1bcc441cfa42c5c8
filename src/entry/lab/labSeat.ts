/*
 * Gives a visitor a seat whose uid is derived from a participant id kept in session storage, so
 * both stay the same when the tab reloads.
 */
import { personUidFor } from '@protocol/mediaUids'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

/**
 * Holds no room name, so one tab has the same id in every room.
 */
const PARTICIPANT_KEY = 'halvo-room-lab-participant'

export interface LabSeat {
  meetingId: string
  name: string
  participantId: string
  agoraUid: number
}

/** The same person in the same tab, also after a reload. */
function readParticipantId(): string {
  const known = readStorageItem('sessionStorage', PARTICIPANT_KEY)
  const id = known ?? `lab-${crypto.randomUUID()}`
  if (!known) writeStorageItem('sessionStorage', PARTICIPANT_KEY, id)
  return id
}

export function takeLabSeat(meetingId: string, name: string): LabSeat {
  const participantId = readParticipantId()
  return { meetingId, name, participantId, agoraUid: personUidFor(participantId) }
}
