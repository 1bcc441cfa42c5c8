import { setImmediate as nextRound } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { Effort, laterPart } from './effort'

const workFor = (ms: number) => {
  const until = performance.now() + ms
  while (performance.now() < until);
}

it('does one piece in each round for all who keep the platform busy, and everybody else’s at once', async () => {
  const done: string[] = []
  const [ann, ben, other] = [new Effort(), new Effort(), new Effort()]
  // What is sent because of some work belongs to it.
  ann.count(() => laterPart(() => workFor(60)))()
  ben.count(() => workFor(60))
  for (const piece of [1, 2, 3]) ann.begin(() => done.push(`Ann ${piece}`))
  ben.begin(() => done.push('Ben 1'))
  other.begin(() => done.push('somebody else'))
  expect(done).toEqual(['somebody else'])
  await nextRound()
  await nextRound()
  expect(done).toEqual(['somebody else', 'Ann 1', 'Ben 1'])
  other.begin(() => done.push('somebody else'))
  await nextRound()
  await nextRound()
  expect(done.slice(3)).toEqual(['somebody else', 'Ann 2', 'Ann 3'])
})

it('goes on after a piece that fails, and takes no more than it can do', async () => {
  const busy = new Effort()
  busy.count(() => workFor(60))
  let done = 0
  let taken = 0
  while (taken < 10_000 && busy.begin(() => void (done += 1))) taken += 1
  expect(taken).toBeLessThan(10_000)
  while (done < taken) await nextRound()
  expect(busy.begin(() => {})).toBe(true)
})
