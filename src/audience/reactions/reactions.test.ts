/*
 * Tests the reaction stream and its hype train together, by feeding reactions in and moving a fake
 * clock.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ReactionStream } from './ReactionStream'

// The fake clock also drives `Date.now()`, so the times of reactions and the timeouts advance
// together.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Each letter is one reaction by the person of that name; the viewer is "m". */
function react(stream: ReactionStream, senders: string, emoji = '👏'): ReactionStream {
  for (const senderKey of senders) stream.addReaction({ senderKey, userName: senderKey, emoji })
  return stream
}

describe('the hype train', () => {
  // At most three reactions per sender count, so the rows weigh 8, 7, 6, 5 and 8, and a combo
  // needs 8.
  it.each([
    ['aaabbbcc', 8],
    ['aaabbbc', undefined],
    ['aaaaaaaabbbbbbbb', undefined],
    ['aaaaaaaabc', undefined],
    ['abcdefgh', 8],
  ])('needs a crowd: %s makes a combo of %s', (senders, count) =>
    expect(react(new ReactionStream('m'), senders).combo.get()?.count).toBe(count),
  )

  it('forgets old reactions, rests after a combo, and counts what came while it rested', () => {
    const stream = react(new ReactionStream('m'), 'abcd')
    // One millisecond past the window, so 'abcd' is dropped and 'efgh' weighs only 4.
    vi.advanceTimersByTime(4_001)
    expect(react(stream, 'efgh', '🔥').combo.get()).toBeNull()
    // Each emoji occurs four times, and the tie goes to the earlier one.
    expect(react(stream, 'abcd', '❤️').combo.get()).toMatchObject({ key: 1, dominantEmoji: '🔥' })

    vi.advanceTimersByTime(11_000)
    expect(react(stream, 'abcdefgh').combo.get()).toBeNull()
    vi.advanceTimersByTime(1_000)
    // The rest ends after exactly 12 seconds. The eight reactions from a second ago still count,
    // and `a` now has two.
    expect(react(stream, 'a').combo.get()).toMatchObject({ key: 2, count: 9 })
  })
})

it('shows the five newest reactions for three seconds, and counts them all', () => {
  const stream = react(new ReactionStream('m'), 'abbmcd')
  // Six were sent, so the first, by `a`, has already made way.
  expect(stream.getActiveReactionForUser(['a'])).toBeNull()
  expect(stream.getActiveReactionForUser([null, 'd'])?.emoji).toBe('👏')
  expect(stream.getActiveReactionForUser([null, ''])).toBeNull()
  vi.advanceTimersByTime(3_000)
  expect(stream.get()).toMatchObject({ activeReactions: [], engagement: { reactionsCount: 1 } })
  expect(stream.getTotalReactions()).toBe(6)
  expect(stream.getTopParticipants(1)).toMatchObject([{ senderKey: 'b', score: 2 }])
})

it("tops its counts up to the room's once, without naming anybody for them", () => {
  const stream = react(new ReactionStream('m'), 'aa')
  // Only the first 10 adds something, namely 8; an equal, smaller or NaN total changes nothing.
  for (const total of [10, 10, 5, NaN]) stream.reconcileFromServer(total)
  expect(stream.getTotalReactions()).toBe(10)
  expect(stream.getTopParticipants()).toMatchObject([{ senderKey: 'a', score: 2 }])
})
