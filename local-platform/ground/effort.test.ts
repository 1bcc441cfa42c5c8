/*
 * Checks the order in which `Effort` gives out turns, by noting a name whenever a piece of work
 * runs. Work gets its cost from a busy loop on the real clock or from a mocked `performance.now`.
 * Crowds are found by address in state that all tests share, so the tests that load them use
 * different addresses.
 */
import { setImmediate as nextRound } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { crowdFrom, Effort, laterPart } from './effort'

const workFor = (ms: number) => {
  const until = performance.now() + ms
  while (performance.now() < until);
}

it('gives turns to people who keep the platform busy, and serves everybody else in between', async () => {
  const done: string[] = []
  const [ann, ben, other] = [new Effort(), new Effort(), new Effort()]
  const work = (name: string) => () => {
    done.push(name)
    // This outlasts a round of 50 ms, so each round has one such turn, and `other` comes in before
    // the next.
    workFor(60)
  }
  // Sending that follows from some work counts as part of it.
  ann.count(() => laterPart(() => workFor(60)))()
  ben.count(() => workFor(60))
  // The 120 ms counted so far fill this round, in which even `other` would have to wait. The next
  // one starts at zero.
  await nextRound()
  for (const name of ['Ann 1', 'Ann 2', 'Ann 3']) ann.begin(work(name))
  ben.begin(work('Ben 1'))
  other.begin(() => done.push('other'))
  expect(done).toEqual(['other'])
  while (done.length < 7) {
    const before = done.length
    await nextRound()
    if (done.length > before) other.begin(() => done.push('other'))
  }
  expect(done.slice(0, 7)).toEqual(['other', 'Ann 1', 'other', 'Ben 1', 'other', 'Ann 2', 'other'])
})

it('continues after a piece of work that fails', async () => {
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {})
  const busy = new Effort()
  busy.count(() => workFor(60))
  const isDone = new Promise((done) => {
    busy.begin(() => JSON.parse('{'))
    // A piece leaves the queue before it runs, so the last one finds 0 behind it.
    busy.begin(() => done(busy.behind))
  })
  expect(await isDone).toBe(0)
  // Others that share this process may report something of their own meanwhile.
  expect(failures).toHaveBeenCalledWith(expect.any(String), expect.any(SyntaxError))
})

it('keeps nobody else waiting for a thousand connections from one address that each do little', async () => {
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const done: string[] = []
  const work = (effort: Effort, name: string) =>
    effort.begin(() =>
      effort.count(() => {
        now += 1
        done.push(name)
      }),
    )
  const many = Array.from({ length: 1_000 }, () => new Effort(crowdFrom('192.0.2.1')))
  // About 50 pieces of 1 ms run at once. Then the round is full, and the rest wait in their crowd.
  for (const one of many) work(one, 'many')
  expect(done.length).toBeLessThan(600)
  work(new Effort(crowdFrom('192.0.2.2')), 'elsewhere')
  await vi.waitFor(() => expect(done).toHaveLength(1_001))
  expect(done.indexOf('elsewhere')).toBeLessThan(600)
  clock.mockRestore()
})

it('serves somebody who needs little before the large messages of many addresses', async () => {
  const done: string[] = []
  const many = Array.from({ length: 20 }, (_, index) => new Effort(crowdFrom(`192.0.3.${index}`)))
  // Large pieces queue even when nothing has been used yet, so the small one that begins last
  // overtakes them.
  for (const one of many) one.begin(() => done.push('many'), true)
  new Effort(crowdFrom('192.0.2.3')).begin(() => done.push('other'))
  await vi.waitFor(() => expect(done).toHaveLength(21))
  expect(done[0]).toBe('other')
})

it('serves a host before somebody behind the same address who keeps the platform busy', async () => {
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const [pupil, teacher] = [new Effort(crowdFrom('192.0.2.4')), new Effort(crowdFrom('192.0.2.4'))]
  // 600 ms exceed the person's limit of 50 and the address's 500, so the teacher must queue too,
  // but in the `little` line, which goes first.
  pupil.count(() => (now += 600))
  const done: string[] = []
  for (let count = 0; count < 3; count += 1) pupil.begin(() => done.push('pupil'))
  teacher.begin(() => done.push('teacher'))
  await vi.waitFor(() => expect(done).toHaveLength(4))
  expect(done[0]).toBe('teacher')
  clock.mockRestore()
})

it('treats all addresses of one network as one', () => {
  const crowd = crowdFrom('2001:db8:1:2::5')
  expect(crowdFrom('2001:db8:1:2:a:b:c:d')).toBe(crowd)
  expect(crowdFrom('2001:db8:1:f0::5')).toBe(crowd)
  // Only the upper byte of the fourth group counts: 2 and f0 give 0, but 102 gives 1.
  expect(crowdFrom('2001:db8:1:102::5')).not.toBe(crowd)
  expect(crowdFrom('2001:db8::5:0:0:6')).toBe(crowdFrom('2001:db8::a:b:c:d'))
  expect(crowdFrom('::ffff:192.0.2.3')).not.toBe(crowdFrom('::ffff:192.0.2.4'))
})
