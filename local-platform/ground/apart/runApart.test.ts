import { expect, it } from 'vitest'
import { runApart } from './runApart'

const jobOf = (code: string, timeLimitMs?: number) => ({
  module: new URL(`data:text/javascript,export const work = ${code}`),
  name: 'work',
  timeLimitMs,
})

it('ends work that never stops, outlives work that ends its process, and goes on with the next', async () => {
  const jobs = [
    jobOf('() => { for (;;); }', 1_500),
    jobOf('() => process.kill(process.pid, 9)'),
    jobOf('(n) => n * 2'),
  ]
  const outcomes = await Promise.allSettled(jobs.map((job) => runApart<(n: number) => number>(job, 21)))
  expect(outcomes).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }, { value: 42 }])
})
