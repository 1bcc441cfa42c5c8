import type { KeptMessage } from '../rooms/roomState'

const KEPT_MESSAGES = 500

/** Messages take the place only of others that the same kind of reader has. */
const readersOf = ({ isHidden, recipientId }: KeptMessage) =>
  isHidden ? 'author' : recipientId ? 'two' : 'everybody'

function findMostTalkative(messages: readonly KeptMessage[]): string | undefined {
  const counts = new Map<string, number>()
  for (const { userId = '' } of messages) counts.set(userId, (counts.get(userId) ?? 0) + 1)
  return [...counts].toSorted(([, one], [, other]) => other - one)[0]?.[0]
}

/**
 * Which message a room's chat drops for its newest one; undefined while there is room. What hosts have pinned or featured
 * stays. Of what isn't for everybody, those who write the most lose theirs: nobody can write away what others wrote each
 * other.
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
