/*
 * Runs `DueWork` on a real database in a temporary folder, and counts the letters that the work
 * stores to see how often it took effect. `open` sets up a clock, records and due work over one
 * folder. Opening the same folder again acts as a restart, since only stored tasks carry over.
 * Work runs only once its kind has a handler, so tests register one before they pay or resume, and
 * reach retries by moving the clock ahead.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { watchWrites } from '../hostile/crashBeforeEachWrite'
import { Clock } from './clock'
import { dueKind, DueWork } from './dueWork'
import { openDatabase } from './storage/database'
import { recordKind, Records } from './storage/records'

const folders: string[] = []
afterEach(() => {
  // A reopened folder is listed more than once, and `force` lets its second removal pass.
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

const ORDERS = recordKind<{ isPaid: boolean }>('order')
const LETTERS = recordKind<{ orderId: string }>('letter')
const RECEIPT = dueKind<{ orderId: string }>('receipt')

function open(folder = mkdtempSync(join(tmpdir(), 'halvo-due-'))) {
  folders.push(folder)
  const clock = new Clock()
  const records = new Records(openDatabase(folder), clock)
  const due = new DueWork(records, clock)
  const pay = () =>
    records.transaction(() => {
      const { id: orderId } = records.of(ORDERS).create({ isPaid: true })
      due.add(RECEIPT, { orderId })
    })
  const write = ({ orderId }: { orderId: string }) => void records.of(LETTERS).create({ orderId })
  return { folder, clock, records, due, pay, write, letters: () => records.of(LETTERS).count() }
}

it('does what follows right after the fact is stored, and not if the fact is rolled back', () => {
  const { records, due, pay, write, letters } = open()
  due.handle(RECEIPT, write)
  // `pay` opens a transaction inside this one, but the work waits until the outer one is
  // committed.
  records.transaction(() => {
    pay()
    expect(letters()).toBe(0)
  })
  expect(letters()).toBe(1)
  const changeOfMind = () =>
    records.transaction(() => {
      pay()
      throw new Error('No.')
    })
  expect(changeOfMind).toThrow('No.')
  pay()
  expect(letters()).toBe(2)
})

it('finds after a crash what was left to do, and does it once', () => {
  const before = open()
  // The platform has stopped after the payment was stored, but before the receipt was sent.
  before.pay()
  // The first restart finds the task and writes the letter. The second finds no task any more, so
  // the count stays at 1.
  for (const expected of [1, 1]) {
    const after = open(before.folder)
    after.due.handle(RECEIPT, after.write)
    after.due.resume()
    expect(after.letters()).toBe(expected)
  }
})

it('takes over, once, what an earlier version kept waiting in its own records', async () => {
  const FORMER = recordKind<{ order: string; dueAt: number }>('coming-letter')
  const { clock, records, due, write, letters } = open()
  for (const inMs of [-1, 60_000]) records.of(FORMER).create({ order: 'one', dueAt: clock.now() + inMs })
  due.handle(RECEIPT, write)
  // Each former record is removed in the transaction that creates its task, so the second start
  // finds nothing to take over.
  for (let start = 0; start < 2; start += 1) due.adopt(FORMER, RECEIPT, ({ order }) => ({ orderId: order }))
  expect(letters()).toBe(0)
  due.resume()
  expect(letters()).toBe(1)
  clock.moveTo(60_000)
  await vi.waitFor(() => expect(letters()).toBe(2))
  expect(records.of(LETTERS).list()).toMatchObject([{ orderId: 'one' }, { orderId: 'one' }])
})

it('rolls back what failed work has stored, and tries again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { clock, due, pay, write, letters } = open()
  due.handle(RECEIPT, (subject, attempt) => {
    write(subject)
    if (attempt < 3) throw new Error('No paper.')
  })
  pay()
  expect(letters()).toBe(0)
  // The first retry is due after 1 minute, so moving to 2 minutes starts attempt two. That one
  // fails as well and waits 10 minutes, until about minute 12, so minute 20 starts attempt three.
  for (const [minutes, expected] of [
    [2, 0],
    [20, 1],
    [400, 1],
  ] as const) {
    // A failure is noted in a promise callback, after `pay` or the timer has returned. Without
    // this pause the clock could move first, and the next wait would count from the later time.
    await new Promise((done) => setTimeout(done, 5))
    clock.moveTo(minutes * 60_000)
    await vi.waitFor(() => expect(letters()).toBe(expected))
  }
})

it('stores the result of slow work once, with the note that it is done', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { clock, records, due, pay, write, letters } = open()
  due.handle(RECEIPT, async (subject, attempt) => () => {
    write(subject)
    if (attempt === 1) throw new Error('The disk is full.')
  })
  pay()
  await new Promise((done) => setTimeout(done, 5))
  expect(letters()).toBe(0)
  clock.moveTo(2 * 60_000)
  await vi.waitFor(() => expect(letters()).toBe(1))
  pay()
  // The task disappears while its promise is still pending. `#finish` then has nothing to remove
  // and doesn't call the function that stores the letter.
  records.removeAll()
  await new Promise((done) => setTimeout(done, 5))
  expect(letters()).toBe(0)
})

it('keeps slow work until it is done, and gives up after the last retry', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { clock, due, pay, folder } = open()
  const run = vi.fn(() => Promise.reject(new Error('Nobody answers.')))
  // One wait allows two attempts: the first failure reads `waitsMs[0]`, the second finds no
  // `waitsMs[1]`, and the task is removed.
  due.handle(RECEIPT, run, { waitsMs: [60_000] })
  pay()
  await new Promise((done) => setTimeout(done, 5))
  clock.moveTo(61_000)
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(2))
  await new Promise((done) => setTimeout(done, 5))
  const later = open(folder)
  later.due.handle(RECEIPT, run)
  later.due.resume()
  expect(run).toHaveBeenCalledTimes(2)
})

it('tries again even if a full disk has kept it from noting the failure', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { clock, due, pay, write, letters } = open()
  let makeRoom = () => {}
  const fail = () => {
    throw new Error('database or disk is full')
  }
  due.handle(RECEIPT, (subject) => {
    // Only the first run meets the full disk. The letter can't be stored, and neither can the new
    // due time, so the retry depends on the one-minute timer of `#retryUnnoted`.
    if (clock.aheadMs === 0) makeRoom = watchWrites(fail)
    write(subject)
  })
  pay()
  await new Promise((done) => setTimeout(done, 5))
  makeRoom()
  expect(letters()).toBe(0)
  clock.moveTo(61_000)
  await vi.waitFor(() => expect(letters()).toBe(1))
})

it('tries again when the disk is full right after the fact was stored', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { clock, due, pay, write, letters } = open()
  due.handle(RECEIPT, write)
  let writes = 0
  // Lets one write through and fails the later ones, so the payment is stored but not the work
  // that follows it.
  const makeRoom = watchWrites(() => {
    writes += 1
    if (writes > 1) throw new Error('database or disk is full')
  })
  pay()
  makeRoom()
  expect(letters()).toBe(0)
  clock.moveTo(61_000)
  await vi.waitFor(() => expect(letters()).toBe(1))
})
