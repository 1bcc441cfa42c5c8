import { expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { queryClient } from './queryClient'

it('logs what could not be read, without the secret in its key', async () => {
  const log = vi.spyOn(logger, 'error').mockImplementation(() => {})
  const failure = Object.assign(new Error('No such recording'), { status: 404 })
  const read = queryClient.fetchQuery({
    queryKey: ['sharedRecording', 'secret'],
    queryFn: () => Promise.reject(failure),
  })
  await expect(read).rejects.toBe(failure)
  expect(log.mock.calls).toEqual([['[Query] sharedRecording failed:', failure]])
})
