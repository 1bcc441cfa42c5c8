import { cpSync } from 'node:fs'
import Database from 'libsql'
import { expect, vi } from 'vitest'
import { recordKind } from '../ground/storage/records'
import type { LocalPlatformOptions } from '../startLocalPlatform'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'

const DUE_WORK = recordKind<{ dueMs: number }>('due-work')

/**
 * Calls `beforeWriting` before each change of the store. If it throws, the change isn't made.
 * Returns a function that ends this.
 */
export function watchWrites(beforeWriting: () => void): () => void {
  const memory = new Database(':memory:')
  const statements = Object.getPrototypeOf(memory.prepare('SELECT 1')) as Database.Statement
  memory.close()
  const { exec } = Database.prototype
  const { run } = statements
  let isOpen = false
  let isChanged = false
  const executing = vi.spyOn(Database.prototype, 'exec').mockImplementation(function (this: unknown, sql) {
    if (sql === 'COMMIT' && isChanged) beforeWriting()
    if (/^(?:BEGIN|COMMIT|ROLLBACK$)/.test(sql)) [isOpen, isChanged] = [sql === 'BEGIN', false]
    return exec.call(this, sql)
  })
  const running = vi.spyOn(statements, 'run').mockImplementation(function (this: unknown, ...values) {
    if (isOpen) isChanged = true
    else beforeWriting()
    return run.apply(this, values)
  })
  return () => [executing, running].forEach((spy) => spy.mockRestore())
}

/** Waits until all work is done that follows from stored facts. */
function settle({ records }: TestPlatform) {
  const isDue = ({ dueMs }: { dueMs: number }) => dueMs <= Date.now()
  return vi.waitFor(() => expect(records.of(DUE_WORK).list().filter(isDue)).toEqual([]), {
    timeout: 20_000,
    interval: 20,
  })
}

/**
 * Runs `happen` on a platform. Then, for each of its writes, starts a platform in the state that a
 * crash before this write would have left. When that one has finished its remaining work, calls
 * `check`.
 */
export async function crashBeforeEachWrite(
  platform: TestPlatform,
  happen: (platform: TestPlatform) => Promise<unknown>,
  options: Partial<LocalPlatformOptions>,
  check: (left: TestPlatform) => Promise<void>,
): Promise<void> {
  const left: string[] = []
  const stopWatching = watchWrites(() => {
    const folder = `${platform.dataFolder}-crash-${left.length}`
    cpSync(platform.dataFolder, folder, { recursive: true })
    left.push(folder)
  })
  try {
    await happen(platform)
    await settle(platform)
  } finally {
    stopWatching()
  }
  expect(left).not.toEqual([])
  for (const dataFolder of left) {
    const after = await startTestPlatform({ ...options, dataFolder })
    await settle(after)
    await check(after).finally(after.stop)
  }
}
