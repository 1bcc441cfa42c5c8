/*
 * Checks `reloadQuestions` against a real query client whose slow read returns the value it saw at
 * its start.
 */
import { QueryClient, QueryObserver } from '@tanstack/react-query'
import { expect, it, onTestFinished, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { questionsKeyOf } from './questionsClient'
import { reloadQuestions } from './useWebinarQuestionsQuery'

it('shows a change that is announced during a read, and asks once for all listeners', async () => {
  let stored = 'private'
  const queryFn = vi.fn<() => Promise<string>>(async () => {
    const answer = stored
    await wait(1)
    return answer
  })
  const queries = new QueryClient()
  const list = new QueryObserver(queries, { queryKey: questionsKeyOf('demo'), queryFn })
  onTestFinished(list.subscribe(() => {}))
  const announce = () => Promise.all([reloadQuestions(queries, 'demo'), reloadQuestions(queries, 'demo')])

  // The first read has already taken 'private', so only a second one can bring this value.
  stored = 'displayed'
  await announce()
  expect(list.getCurrentResult().data).toBe('displayed')
  expect(queryFn).toHaveBeenCalledTimes(2)
  // With no read running, both calls share just one more.
  await announce()
  expect(queryFn).toHaveBeenCalledTimes(3)
})
