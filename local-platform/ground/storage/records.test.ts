/*
 * Tests the record store against a real database in a temporary folder. The guests are created
 * once, while the file loads, and the searches, the index test and the refusals only read them.
 * Tests that write use kinds of their own, or a folder of their own inside the temporary one, so
 * they don't change what the table of searches expects.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { Clock } from '../clock'
import { notFound, Refusal } from '../refusal'
import { containing, holding, listHolding, type Match, noneOf, oneOf, sameText, within } from './conditions'
import { DATABASE_FILE, openDatabase } from './database'
import { type Listing, recordKind, Records, type Stored } from './records'

interface Guest {
  name: string
  roomId: string
  seat?: number
  tags?: string[]
  isPaid?: boolean
}

/**
 * `isPaid` has no index here, which the test of refused searches relies on.
 */
const GUESTS = recordKind<Guest>('guest', ['name', ['roomId', 'seat'], 'tags'])
const folder = mkdtempSync(join(tmpdir(), 'halvo-records-'))
const database = openDatabase(folder)
const records = new Records(database, new Clock())
const guests = records.of(GUESTS)
// The values are chosen to expose wrong comparisons: seats 10 and 9 would change places if sorted
// as text, and the rooms "one" and "ONE" differ only in case, which the indexes ignore but an
// exact match must not.
guests.create({ ownerId: 'a', name: 'Émile', roomId: 'one', seat: 10, tags: ['vip'], isPaid: true })
guests.create({ ownerId: 'a', name: 'bo', roomId: 'one', seat: 9 })
guests.create({ ownerId: 'a', name: 'Cy [1]*', roomId: 'one' })
guests.create({ ownerId: 'b', name: 'Al', roomId: 'ONE', seat: 1, isPaid: false })
// Same owner and name as a guest, but another kind: a search that forgot the kind would return
// "bo" twice.
records.of(recordKind('other')).create({ ownerId: 'a', name: 'bo' })
afterAll(() => {
  database.close()
  rmSync(folder, { recursive: true })
})

// Each case holds a match, a listing and the expected names in order. Without `orderBy`, records
// come in the order of creation. A guest without a seat comes last whether seats go up or down.
it.each<[Match<Stored<Guest>>, Listing<Guest>, string[]]>([
  [{ roomId: 'one' }, {}, ['Émile', 'bo', 'Cy [1]*']],
  [{ roomId: oneOf(['ONE', 'two']) }, {}, ['Al']],
  [{ roomId: 'one' }, { orderBy: 'seat' }, ['bo', 'Émile', 'Cy [1]*']],
  [{ roomId: 'one' }, { orderBy: 'seat', descending: true }, ['Émile', 'bo', 'Cy [1]*']],
  [{}, { orderBy: 'name', skip: 1, limit: 2 }, ['bo', 'Cy [1]*']],
  [{ ownerId: 'a', isPaid: noneOf([true]) }, { descending: true }, ['Cy [1]*', 'bo']],
  [{ roomId: 'one', seat: null }, {}, ['Cy [1]*']],
  [{ roomId: 'one', seat: within({ from: 9, before: 10 }) }, {}, ['bo']],
  [{ name: sameText('BO') }, {}, ['bo']],
  [{ name: containing('éMI') }, {}, ['Émile']],
  [{ name: containing('emi') }, {}, ['Émile']],
  [{ name: containing('[1]*') }, {}, ['Cy [1]*']],
  [{ name: containing('?') }, {}, []],
  [{ ownerId: 'a', anyOf: [{ tags: holding(['vip']) }, { seat: 9 }, { seat: 1 }] }, {}, ['Émile', 'bo']],
  [{ tags: listHolding('vip') }, {}, ['Émile']],
  [{ tags: listHolding('vi') }, {}, []],
  [{ ownerId: 'a', roomId: oneOf([]) }, {}, []],
])('finds and orders records, case %#', (match, listing, names) => {
  expect(guests.list(match, listing).map(({ name }) => name)).toEqual(names)
  // A count covers all matches, so it can't be compared with a list that a limit cuts short.
  if (!listing.limit) expect(guests.count(match)).toBe(names.length)
})

it('reads pages and look-ups from an index, without sorting', () => {
  const fresh = new Records(database, new Clock()).of(GUESTS)
  // The spy must be in place before the searches, because it collects the SQL they prepare. That
  // list is copied before the loop, whose own `prepare` calls also pass through the spy.
  const prepare = vi.spyOn(database, 'prepare')
  fresh.find({ name: 'bo' })
  fresh.count({ tags: listHolding('vip') })
  fresh.list({ ownerId: 'a' }, { descending: true, limit: 50 })
  fresh.list({ ownerId: 'a', roomId: 'one' }, { orderBy: 'seat', descending: true, limit: 50 })
  const searches = prepare.mock.calls.map(([sql]) => sql)
  expect(searches).toHaveLength(4)
  for (const sql of searches) {
    const plan = JSON.stringify(database.prepare(`EXPLAIN QUERY PLAN ${sql}`).all())
    expect(plan).toMatch(/SEARCH records USING INDEX/)
    // SQLite's query plan mentions a temporary B-tree when it has to sort rows itself instead of
    // reading them in index order.
    expect(plan).not.toMatch(/TEMP B-TREE/)
  }
})

it('refuses a search that would read all records, and text from a request that could change the SQL', () => {
  expect(() => guests.find({ isPaid: true })).toThrow(/"isPaid": declare it/)
  expect(() => guests.list({}, { orderBy: "name') --" as never })).toThrow(/cannot name a field/)
  // This object only looks like a condition. It isn't an instance of `Condition`, so it is treated
  // as a value to compare with, and objects are refused as values.
  expect(() => guests.find({ name: { toSql: () => ({ text: 'TRUE', values: [] }) } as never })).toThrow()
  expect(() => guests.get({} as never)).toThrow()
})

it('rolls a failed transaction back, and can search afterwards', () => {
  const late = records.of(recordKind<Guest>('late-guest', ['name']))
  const fail = () => {
    late.create({ name: 'Lee', roomId: 'one' })
    // Nobody has this name, so `need` gets an empty id and throws after a record was already
    // created. That makes the transaction fail.
    late.need(late.find({ name: 'Nobody' })?.id ?? '')
  }
  expect(() => records.transaction(fail)).toThrow()
  expect(late.count({ name: 'Lee' })).toBe(0)
})

it('rolls back only an inner part, with what should have followed it, and keeps what a refusal must leave behind', () => {
  const tries = records.of(recordKind<{ name: string }>('try', ['name']))
  const told: string[] = []
  const plan = (name: string) => {
    tries.create({ name })
    records.beforeCommit(() => void told.push(`${name} before the commit`))
    records.afterCommit(() => void told.push(`${name} after the commit`))
    records.onRollback(() => void told.push(`${name} rolled back`))
  }
  // The refusal reaches the caller, yet "one" and "three" stay stored: `answering` commits despite
  // a `Refusal`, while the ordinary error in the inner transaction undoes "two".
  const refuse = () =>
    records.answering(() => {
      plan('one')
      const failing = () =>
        records.transaction(() => {
          plan('two')
          throw new Error('No.')
        })
      // Catching the inner error here lets the outer work go on to "three".
      expect(failing).toThrow('No.')
      plan('three')
      throw notFound()
    })
  expect(refuse).toThrow(Refusal)
  expect(tries.list().map(({ name }) => name)).toEqual(['one', 'three'])
  // The rollback of "two" is told at once, and its two commit callbacks are dropped. The others
  // wait for the outer commit, and every callback before it runs ahead of those after it.
  expect(told).toEqual([
    'two rolled back',
    'one before the commit',
    'three before the commit',
    'one after the commit',
    'three after the commit',
  ])
})

it('leaves nothing of a deleted record in the file', () => {
  const own = join(folder, 'own')
  const connection = openDatabase(own)
  const kept = new Records(connection, new Clock()).of(GUESTS)
  const all = Array.from({ length: 200 }, () => kept.create({ name: 'Diagnosis '.repeat(90), roomId: 'one' }))
  const hasWords = () => {
    // New pages may still be only in the write-ahead log. The checkpoint moves them into the main
    // file, the one that is read here.
    connection.exec('PRAGMA wal_checkpoint(TRUNCATE)')
    return readFileSync(join(own, DATABASE_FILE)).includes('Diagnosis')
  }
  // Proves that the words can be found in the file at all; otherwise the check after the removal
  // would mean nothing.
  expect(hasWords()).toBe(true)
  for (const { id } of all) kept.remove(id)
  expect(hasWords()).toBe(false)
  connection.close()
})
