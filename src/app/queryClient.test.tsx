import { expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { queryClient } from './queryClient'

it('logs what could not be read, without the secret in its key, and a refusal only as a warning', async () => {
  const logs = {
    warn: vi.spyOn(logger, 'warn').mockImplementation(() => {}),
    error: vi.spyOn(logger, 'error').mockImplementation(() => {}),
  }
  for (const [level, failure] of [
    ['warn', Object.assign(new Error('No such recording'), { status: 404 })],
    ['error', new TypeError('x is not a function')],
  ] as const) {
    const read = queryClient.fetchQuery({
      queryKey: ['sharedRecording', 'secret'],
      queryFn: () => Promise.reject(failure),
      retry: false,
    })
    await expect(read).rejects.toBe(failure)
    expect(logs[level].mock.calls).toEqual([['[Query] sharedRecording failed:', failure]])
  }
})
