import { cpSync } from 'node:fs'
import Database from 'libsql'
import { expect, vi } from 'vitest'
import { recordKind } from '../ground/storage/records'
import type { LocalPlatformOptions } from '../startLocalPlatform'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'

const DUE_WORK = recordKind<{ dueMs: number }>('due-work')

/** Calls `beforeWriting` right before each change of the store, which a failure prevents; the answer ends that. */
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

/** Waits until all is done that follows what is stored. */
function settle({ records }: TestPlatform) {
  const isDue = ({ dueMs }: { dueMs: number }) => dueMs <= Date.now()
  return vi.waitFor(() => expect(records.of(DUE_WORK).list().filter(isDue)).toEqual([]), {
    timeout: 20_000,
    interval: 20,
  })
}

/**
 * Lets something happen on a platform. Then starts one for each change of its store, as a crash right before it would
 * have left it, and calls `check` with each, once that has done what was left to do.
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
