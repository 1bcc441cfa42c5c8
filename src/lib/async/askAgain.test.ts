/*
 * Drives `askAgain` on fake timers through answers, failures and an abort, and checks that
 * `createStillWanted` leaves at most the latest signal alive.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askAgain } from './askAgain'
import { createStillWanted } from './stillWanted'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('waits as told, counts failures in a row and ends when told', async () => {
  const answers = ['a', new Error('lost'), new Error('lost'), 'b', new Error('lost'), 'end']
  const log: unknown[] = []
  askAgain({
    signal: new AbortController().signal,
    ask: async () => {
      const answer = answers.shift()
      if (answer instanceof Error) throw answer
      return answer
    },
    onAnswer: (answer) => {
      log.push(answer)
      return answer === 'end' ? null : 100
    },
    onFailure: (_, failures) => {
      log.push(failures)
      return 1000 * failures
    },
  })
  // 'a' at 0 ms asks again at 100; that failure waits 1000, so the next question falls at 1100,
  // just beyond this point.
  await vi.advanceTimersByTimeAsync(1099)
  expect(log).toEqual(['a', 1])
  // The second failure at 1100 waits 2000. 'b' at 3100 resets the count, so the failure at 3200 is
  // number 1 again, and 'end' comes at 4200.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(log).toEqual(['a', 1, 2, 'b', 1, 'end'])
})

test('never two questions at once, and no answer after the end', async () => {
  const life = new AbortController()
  const replies: ((answer: string) => void)[] = []
  const onAnswer = vi.fn(() => 5000)
  const askNow = askAgain({
    signal: life.signal,
    ask: () => new Promise<string>((resolve) => void replies.push(resolve)),
    onAnswer,
    onFailure: () => null,
  })
  askNow()
  expect(replies).toHaveLength(1)
  replies[0]?.('first')
  // Lets the answer be handled, which sets a timer of 5000 ms; the next `askNow` doesn't wait for
  // it.
  await vi.advanceTimersByTimeAsync(10)
  askNow()
  expect(replies).toHaveLength(2)
  life.abort()
  // Settles after the abort, so `takeTurn` returns before it reaches `onAnswer`.
  replies[1]?.('late')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onAnswer.mock.calls).toEqual([['first']])
  expect(replies).toHaveLength(2)
})

test('only the latest piece of work is wanted, and none after the life around it', () => {
  const life = new AbortController()
  const stillWanted = createStillWanted(life.signal)
  const first = stillWanted.begin()
  const second = stillWanted.begin()
  expect([first.aborted, second.aborted]).toEqual([true, false])
  life.abort()
  // After the abort `begin` still gives a signal, but one that is aborted already.
  expect([second.aborted, stillWanted.begin().aborted]).toEqual([true, true])
})
