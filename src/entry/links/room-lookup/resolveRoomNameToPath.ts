import { translate, type Translate } from '@/lib/language/translate'
import { compactRoomName, slugifyRoomName } from '@/lib/rooms/roomNames'
import { isRoomPathName, lookupMeetingByName, type RoomLookupOptions } from './lookupMeetingByName'

export type RoomNamePath = { path: string; error: null } | { path: null; error: string }

export interface RoomNameOptions extends Pick<RoomLookupOptions, 'signal' | 'authToken'> {
  /** Epoch milliseconds after which no further lookup begins. */
  deadlineAt?: number
  /** The translator of the screen that shows the error. */
  formatCopy?: Translate
}

/** The names to try in an address, for a name that somebody typed. */
const pathNamesFor = (name: string): string[] => [
  ...new Set([name, name.toLowerCase(), slugifyRoomName(name), compactRoomName(name)].filter(isRoomPathName)),
]

/**
 * Finds the path of a room by the name that somebody typed, or returns a sentence that says why
 * not.
 */
export async function resolveRoomNameToPath(
  typedName: string,
  { signal, authToken, deadlineAt = Infinity, formatCopy: t = translate }: RoomNameOptions = {},
): Promise<RoomNamePath> {
  const name = typedName.trim()
  if (!name) return { path: null, error: t('Enter a room name.') }
  const candidates = pathNamesFor(name)
  if (candidates.length === 0) {
    const error = t('“{name}” is not a room name. Try the host’s room name, like “nilo”.', { name })
    return { path: null, error }
  }
  let isUncertain = false
  for (const candidate of candidates) {
    if (Date.now() >= deadlineAt) {
      isUncertain = true
      break
    }
    const { status, canonical } = await lookupMeetingByName(candidate, { signal, authToken })
    if (status === 'found') return { path: `/${canonical ?? candidate}`, error: null }
    isUncertain ||= status === 'unknown'
  }
  const error = isUncertain
    ? t('Could not check that room name right now. Check your connection and try again.')
    : t('No room called “{name}”. Ask the host for their exact room name, or paste their room link.', {
        name,
      })
  return { path: null, error }
}
