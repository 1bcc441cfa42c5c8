/*
 * Checks that letters written after separate flush events reach the stream as one write per round
 * of the event loop. An in-memory stream stands in for the page's line and keeps each write it
 * gets.
 */
import { EventEmitter } from 'node:events'
import { Writable } from 'node:stream'
import { expect, it } from 'vitest'
import { writeTogether } from './writeTogether'

it('writes at once what a page gets in one round of the event loop', async () => {
  const writes: string[] = []
  const keep = (text: string, done: () => void) => (writes.push(text), done())
  const line = new Writable({
    decodeStrings: false,
    write: (chunk: string, _, done) => keep(chunk, done),
    writev: (chunks, done) => keep(chunks.map(({ chunk }) => String(chunk)).join(''), done),
  })
  const connection = Object.assign(new EventEmitter(), { transport: { socket: { _socket: line } } })
  writeTogether(connection as never)
  const nextRound = () => new Promise((go) => setImmediate(go))
  for (const round of ['abc', 'de']) {
    for (const letter of round) {
      connection.emit('flush')
      line.write(letter)
      // Letting a tick pass shows that the cork outlasts it: a, b and c wait for the end of the
      // round and arrive as "abc".
      await new Promise<void>((go) => process.nextTick(go))
    }
    await nextRound()
  }
  expect(writes).toEqual(['abc', 'de'])
})
