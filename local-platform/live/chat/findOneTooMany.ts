import type { KeptMessage } from '../rooms/roomState'

const KEPT_MESSAGES = 500

/** A new message only replaces one that has the same kind of readers. */
function readersOf({ isHidden, recipientId }: KeptMessage) {
  if (isHidden) return 'author'
  return recipientId ? 'two' : 'everybody'
}

function findMostTalkative(messages: readonly KeptMessage[]): string | undefined {
  const counts = new Map<string, number>()
  for (const { userId = '' } of messages) counts.set(userId, (counts.get(userId) ?? 0) + 1)
  return [...counts].toSorted(([, one], [, other]) => other - one)[0]?.[0]
}

/**
 * The message that a room's chat drops for its newest one; undefined while there is room. What
 * hosts have pinned or featured stays. Among messages that are not for everybody, the one who
 * writes the most loses the oldest: nobody can push out what others wrote to each other.
 */
export function findOneTooMany(
  messages: readonly KeptMessage[],
  featuredId: string | null,
): KeptMessage | undefined {
  const newest = messages.at(-1)
  const readers = newest && readersOf(newest)
  const rivals = messages.filter(
    (one) => readersOf(one) === readers && !one.isPinned && one.id !== featuredId,
  )
  if (rivals.length <= KEPT_MESSAGES) return undefined
  if (readers === 'everybody') return rivals[0]
  const author = findMostTalkative(rivals)
  return rivals.find(({ userId }) => userId === author)
}
