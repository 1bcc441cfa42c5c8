import { setImmediate as nextRound } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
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

it('goes on after a piece that fails', async () => {
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {})
  const busy = new Effort()
  busy.count(() => workFor(60))
  const isDone = new Promise((done) => {
    busy.begin(() => JSON.parse('{'))
    busy.begin(() => done(busy.behind))
  })
  expect(await isDone).toBe(0)
  expect(failures).toHaveBeenCalledOnce()
})
