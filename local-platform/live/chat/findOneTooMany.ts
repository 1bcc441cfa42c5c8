import type { KeptMessage } from '../rooms/roomState'

const KEPT_MESSAGES = 500
/**
 * In bytes. A longer one counts as several, with its quote and mentions: whoever comes back gets all of them at once, and over a poor
 * line that must not take longer than a connection lasts.
 */
const USUAL_LENGTH = 2_000

/** Messages are never changed but replaced. */
const weights = new WeakMap<KeptMessage, number>()

function weightOf(message: KeptMessage): number {
  const known = weights.get(message)
  if (known) return known
  const { reactions = [], ...rest } = message
  // A whole audience may like what somebody writes: these count less, for they must not cost the chat its other messages.
  const length = Buffer.byteLength(JSON.stringify(rest)) + JSON.stringify(reactions).length / 2
  const weight = 1 + Math.floor(length / USUAL_LENGTH)
  weights.set(message, weight)
  return weight
}

/** A new message only replaces one that has the same kind of readers. */
function readersOf({ isHidden, recipientId }: KeptMessage) {
  if (isHidden) return 'author'
  return recipientId ? 'two' : 'everybody'
}

function findMostTalkative(messages: readonly KeptMessage[]): string | undefined {
  const counts = new Map<string, number>()
  for (const message of messages)
    counts.set(message.userId, (counts.get(message.userId) ?? 0) + weightOf(message))
  return [...counts].toSorted(([, one], [, other]) => other - one)[0]?.[0]
}

/**
 * The message that a room's chat drops for one that was written or changed; undefined while there
 * is room. What hosts have pinned or featured stays. Among messages that are not for everybody, the
 * one who writes the most loses the oldest: nobody can push out what others wrote to each other.
 */
export function findOneTooMany(
  messages: readonly KeptMessage[],
  featuredId: string | null,
  written: KeptMessage,
): KeptMessage | undefined {
  const readers = readersOf(written)
  const rivals = messages.filter(
    (one) => readersOf(one) === readers && !one.isPinned && one.id !== featuredId,
  )
  if (rivals.reduce((sum, one) => sum + weightOf(one), 0) <= KEPT_MESSAGES) return undefined
  if (readers === 'everybody') return rivals[0]
  const author = findMostTalkative(rivals)
  return rivals.find(({ userId }) => userId === author)
}
