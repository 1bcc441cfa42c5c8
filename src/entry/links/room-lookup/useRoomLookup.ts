/*
 * Turns what somebody typed into a room's path or a sentence to show them. Links are checked
 * locally, names are looked up on the server under a time limit, and the hook keeps the state of
 * the look-up for the field. Each look-up has a signal of its own, by which a late answer is
 * recognised and dropped.
 */
import { useState } from 'react'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { wait } from '@/lib/async/wait'
import type { Translate } from '@/lib/language/translate'
import { validateRoomLink } from '@/lib/links/roomLink'
import { getAuthToken } from '@/lib/session/tokenStore'
import { looksLikeRoomLink } from './looksLikeRoomLink'
import { resolveRoomNameToPath, type RoomNamePath } from './resolveRoomNameToPath'

const ROOM_LOOKUP_TIMEOUT_MS = 10_000

/**
 * Finds the path for a typed room name or a pasted link, or the reason why there is none. Answers
 * within ten seconds.
 */
export async function findRoomPath(typed: string, signal: AbortSignal, t: Translate): Promise<RoomNamePath> {
  // Empty input takes this branch too, so the link check words the error for it.
  if (!typed || looksLikeRoomLink(typed)) {
    const link = validateRoomLink(typed)
    return link.error === null ? link : { path: null, error: t(link.error) }
  }
  // The same limit is used twice: the deadline stops further spellings from being tried, and the
  // race ends the wait for a request already under way.
  const deadlineAt = Date.now() + ROOM_LOOKUP_TIMEOUT_MS
  try {
    return await Promise.race([
      resolveRoomNameToPath(typed, { signal, authToken: getAuthToken(), deadlineAt, formatCopy: t }),
      wait(ROOM_LOOKUP_TIMEOUT_MS, signal).then(() => ({
        path: null,
        error: t('That took too long to check. Please try again.'),
      })),
    ])
  } catch {
    return { path: null, error: t('Could not check that room name right now. Please try again.') }
  }
}

type Lookup = { at: 'idle' } | { at: 'checking' } | { at: 'failed'; reason: string }

/** Finds what people type into a field that takes a room's name or its link. */
export function useRoomLookup(t: Translate, onFound: (path: string) => void) {
  const lookups = useStillWanted()
  const [lookup, setLookup] = useState<Lookup>({ at: 'idle' })
  const cancel = () => {
    lookups.end()
    setLookup({ at: 'idle' })
  }
  async function find(typed: string) {
    const signal = lookups.begin()
    setLookup({ at: 'checking' })
    const found = await findRoomPath(typed, signal, t)
    // This test must come before cancel(), which ends the current look-up. cancel() in turn must
    // come before the failure is stored, since it sets the state to idle.
    if (signal.aborted) return
    cancel()
    if (found.error === null) onFound(found.path)
    else setLookup({ at: 'failed', reason: found.error })
  }
  return { lookup, find, cancel }
}
