import { isRecord, listOf } from '@protocol/fields'
import { timeValueOf, type QaQuestion } from '@protocol/room/questions'
import { readStoredRecord, type StorageName, writeStorageItem } from '@/lib/platform/storage'

const STORAGE_KEY = 'halvo-own-questions'
const CHANGED_EVENT = 'halvo:own-questions-changed'
const MAX_KEPT = 50

/** A question that this browser asked: its asker sees it before a host has shared it. */
export interface LocalQaQuestion extends Pick<
  QaQuestion,
  'id' | 'question' | 'asker_name' | 'anonymous' | 'createdAt'
> {
  /** Who asked: by their name on the page, or by an id where people of one name may share a browser. */
  askedAs: string
  /** The next person may use this browser: the question goes with its tab. */
  isOfTab?: boolean
  /** It was asked while no session ran. */
  awaiting?: boolean
  sessionStartedAt?: number
}

/** By room, so that questions are also kept if the browser refuses its storage. */
const inMemory = new Map<string, LocalQaQuestion[]>()
const askedOnThisPage = new Set<string>()

const isCopy = (entry: unknown): entry is LocalQaQuestion =>
  isRecord(entry) && typeof entry.id === 'string' && typeof entry.question === 'string'

/** The last questions that this browser asked in a room, oldest first. */
export function readLocalQuestions(folderId: string): LocalQaQuestion[] {
  if (!folderId) return []
  const stored = (['localStorage', 'sessionStorage'] as const).flatMap((storage) =>
    listOf(readStoredRecord(storage, STORAGE_KEY)[folderId]),
  )
  const copies = [...stored, ...(inMemory.get(folderId) ?? [])].filter(isCopy)
  return [...new Map(copies.map((copy) => [copy.id, copy])).values()].slice(-MAX_KEPT)
}

function write(folderId: string, copies: LocalQaQuestion[]): void {
  const kept = copies.slice(-MAX_KEPT)
  inMemory.set(folderId, kept)
  const store = (storage: StorageName, own: LocalQaQuestion[]) => {
    const stored = readStoredRecord(storage, STORAGE_KEY)
    if (own.length > 0 || stored[folderId])
      writeStorageItem(storage, STORAGE_KEY, JSON.stringify({ ...stored, [folderId]: own }))
  }
  store(
    'localStorage',
    kept.filter(({ isOfTab }) => !isOfTab),
  )
  store(
    'sessionStorage',
    kept.filter(({ isOfTab }) => isOfTab),
  )
  window.dispatchEvent(new Event(CHANGED_EVENT))
}

/** Remembers a question that has just been asked. */
export function keepLocalQuestion(folderId: string, copy: LocalQaQuestion): void {
  askedOnThisPage.add(copy.id)
  write(folderId, [...readLocalQuestions(folderId), copy])
}

const isWaiting = ({ awaiting, sessionStartedAt }: LocalQaQuestion) => awaiting === true && !sessionStartedAt

/** Questions asked before a session get the start of the first session after them. */
export function stampLocalQuestions(folderId: string, sessionStartedAt: number): void {
  const copies = readLocalQuestions(folderId)
  if (copies.some(isWaiting))
    write(
      folderId,
      copies.map((copy) => (isWaiting(copy) ? { ...copy, sessionStartedAt } : copy)),
    )
}

/** Reports changes by this page and by other tabs. Call the answer to end this. */
export function watchLocalQuestions(onChange: () => void): () => void {
  const listening = new AbortController()
  for (const name of [CHANGED_EVENT, 'storage'])
    window.addEventListener(name, onChange, { signal: listening.signal })
  return () => listening.abort()
}

/** A question of the attendees' list. */
export interface ListedQuestion extends QaQuestion {
  isOwn: boolean
  /** Only its asker sees it so far. */
  localOnly: boolean
}

/**
 * The asker's own questions of this session that nobody has shared yet, newest first; then the
 * shared ones. Others may use this browser, so only those are their own that they have asked themselves.
 */
export function combineQuestions(
  copies: readonly LocalQaQuestion[],
  shared: readonly QaQuestion[],
  { sessionStart, askerId }: { sessionStart: number; askerId: string },
): ListedQuestion[] {
  function isOfSession(copy: LocalQaQuestion) {
    if (!sessionStart) return isWaiting(copy) || askedOnThisPage.has(copy.id)
    return copy.sessionStartedAt === sessionStart || timeValueOf(copy.createdAt) >= sessionStart
  }
  const own = copies.filter((copy) => copy.askedAs === askerId && isOfSession(copy))
  const unshared = own.filter((copy) => !shared.some(({ id }) => id === copy.id)).toReversed()
  return [
    ...unshared.map((copy) => ({
      ...copy,
      status: 'pending' as const,
      votes: 0,
      isOwn: true,
      localOnly: true,
    })),
    ...shared.map((question) => ({
      ...question,
      isOwn: own.some(({ id }) => id === question.id),
      localOnly: false,
    })),
  ]
}
