import { expect, it, vi } from 'vitest'
import { createLoadedRecord } from './createLoadedRecord'

interface Load {
  resolve: (facts: { names: string[] }) => void
  reject: (error: Error) => void
}

/** A record whose loads are answered by hand, in any order. */
function open() {
  const loads: Load[] = []
  const load = () =>
    new Promise<{ names: string[] }>((resolve, reject) => void loads.push({ resolve, reject }))
  return { record: createLoadedRecord({ names: [] }, load), loads }
}

it('shows only the newest of loads that overlap, whatever becomes of the others', async () => {
  const { record, loads } = open()
  const ends = [record.reload(), record.reload(), record.reload()]
  loads[0]?.reject(new Error('No network'))
  loads[2]?.resolve({ names: ['new'] })
  await Promise.all([ends[0], ends[2]])
  loads[1]?.resolve({ names: ['old'] })
  await ends[1]
  expect(record.get()).toEqual({ status: 'ready', names: ['new'] })
})

it('has failed only while there is nothing to show', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { record, loads } = open()
  const statusAfter = async (settle: () => void) => {
    const end = record.reload()
    settle()
    await end
    return record.get().status
  }
  expect(await statusAfter(() => loads[0]?.reject(new Error('No network')))).toBe('failed')
  const retry = record.reload()
  expect(record.get().status).toBe('loading')
  loads[1]?.resolve({ names: ['a'] })
  await retry
  expect(await statusAfter(() => loads[2]?.reject(new Error('No network')))).toBe('ready')
  expect(record.get().names).toEqual(['a'])
})
