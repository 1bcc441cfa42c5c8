import { onlineManager } from '@tanstack/react-query'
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

it('fails without a network, so that no screen takes a pause for an empty answer', async () => {
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  onlineManager.setOnline(false)
  const failure = new TypeError('Failed to fetch')
  const read = queryClient.fetchQuery({
    queryKey: ['webinar'],
    queryFn: () => Promise.reject(failure),
    retry: false,
  })
  await expect(read).rejects.toBe(failure)
  onlineManager.setOnline(true)
})
