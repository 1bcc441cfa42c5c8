/*
 * Checks what becomes of changes when the disk is full, once with a real page limit in SQLite and
 * once with a `COMMIT` that is made to fail. Each test opens its own database in a temporary
 * folder, which is closed and removed when the test ends. Both then let a change succeed, to show
 * that a failure doesn't block later work.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { Clock } from '../clock'
import { openDatabase } from './database'
import { recordKind, Records } from './records'

function openRecords() {
  const folder = mkdtempSync(join(tmpdir(), 'halvo-transactions-'))
  const database = openDatabase(folder)
  onTestFinished(() => {
    database.close()
    rmSync(folder, { recursive: true })
  })
  return { database, records: new Records(database, new Clock()) }
}

it('stores nothing of a transaction that a full disk has interrupted', () => {
  const { database, records } = openRecords()
  const orders = records.of(recordKind<{ name: string }>('order'))
  orders.create({ name: 'earlier' })
  const [{ pages }] = database.prepare('SELECT page_count AS pages FROM pragma_page_count').all([]) as [
    { pages: number },
  ]
  // Three more pages are enough for the short orders, but not for the name of 100,000 characters.
  database.exec(`PRAGMA max_page_count = ${pages + 3}`)
  const sendReceipt = vi.fn()
  const pay = () =>
    records.transaction(() => {
      orders.create({ name: 'paid' })
      records.afterCommit(sendReceipt)
      // The error is caught here, as it is for a listener.
      expect(() => records.transaction(() => orders.create({ name: 'x'.repeat(100_000) }))).toThrow('full')
      expect(() => records.transaction(() => orders.create({ name: 'next listener' }))).toThrow('full')
      // This create itself succeeds, in the transaction that was begun in place of the lost one.
      // The outer transaction still throws the first error at its end, so neither "paid" nor
      // "plain" stays.
      orders.create({ name: 'plain' })
    })
  expect(pay).toThrow('full')
  expect(orders.list().map(({ name }) => name)).toEqual(['earlier'])
  expect(sendReceipt).not.toHaveBeenCalled()
  orders.create({ name: 'later' })
  expect(orders.count()).toBe(2)
})

it('never stores a later change before one that waits for space', () => {
  const { database, records } = openRecords()
  const products = records.of(recordKind<{ left: number }>('product'))
  const { id } = products.create({ left: 5 })
  const sell = () => products.update(id, { left: products.need(id).left - 1 })
  // Bound before the spy is set, or the mock would call itself without end.
  const exec = database.exec.bind(database)
  let failures = Infinity
  vi.spyOn(database, 'exec').mockImplementation((sql) => {
    if (sql === 'COMMIT' && failures-- > 0) throw new Error('database or disk is full')
    return exec(sql)
  })
  const letters = records.of(recordKind<{ to: string }>('letter', ['to']))
  expect(() => records.lasting(sell)).toThrow('full')
  // No letter exists, yet the removal counts as a change: work that only reads would return here
  // instead of throwing.
  expect(() => records.lasting(() => letters.removeWhere({ to: 'gus' }))).toThrow('full')
  expect(() => records.transaction(sell)).toThrow('full')
  expect(records.transaction(() => products.need(id).left)).toBe(4)
  // The second try finds enough space.
  failures = 1
  records.transaction(sell)
  // The first `COMMIT`, for the late changes alone, fails. The second stores them together with
  // this sale: 5 becomes 4, then 3. The sale that failed in a plain transaction was dropped, or 2
  // would be left.
  expect(products.need(id).left).toBe(3)
  expect(records.isLate).toBe(false)
})
