import { numberOrNull, recordOf, textOf } from '@protocol/fields'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'

/*
 * The room never tells an attendee who voted or signed up. So the tab remembers its own answers, and after a reload
 * the cards show them again. The room still counts each person once, whatever the tab says.
 */

const MAX_REMEMBERED = 50

export interface OwnAnswers {
  myVote: number | null
  leadDone: string | null
}

const storageKey = (memoryKey: string) => `halvo:card-answers:${memoryKey}`

interface Seat {
  room?: { key: string }
  person?: { participantId: string }
}

/** Names one person in one room; missing where nothing is to be remembered, as in previews. */
export const answerMemoryKey = ({ room, person }: Seat) =>
  room && `${room.key}:${person?.participantId ?? ''}`

/** What was answered to one showing of an element. */
export function recallAnswers(memoryKey: string, showing: string): OwnAnswers {
  const { myVote, leadDone } = recordOf(readStoredRecord('sessionStorage', storageKey(memoryKey))[showing])
  return { myVote: numberOrNull(myVote), leadDone: textOf(leadDone) || null }
}

export function rememberAnswers(memoryKey: string, showing: string, answers: Partial<OwnAnswers>): void {
  const earlier = Object.entries(readStoredRecord('sessionStorage', storageKey(memoryKey)))
  const kept = Object.fromEntries([...earlier.slice(-MAX_REMEMBERED), [showing, answers]])
  writeStorageItem('sessionStorage', storageKey(memoryKey), JSON.stringify(kept))
}
