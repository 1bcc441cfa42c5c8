import { Readable } from 'node:stream'
import type { FastifyReply } from 'fastify'
import { whoseWork } from '../effort'
import { letOthersWork } from '../inPieces'

interface List {
  /** The ids, as `listPieces` returns them. */
  pieces: readonly string[][]
  read: (ids: readonly string[]) => readonly unknown[]
  /** Items that are added at the end. */
  more?: readonly unknown[]
  /** The answer is a record that says "success" and holds the list as its data. */
  isData?: boolean
}

/**
 * Answers with a list of records of any length. It is read in pieces, with other work in between,
 * and only as fast as the receiver takes it. Otherwise the list of one account could block the
 * platform and fill its memory.
 */
export function sendList(reply: FastifyReply, { pieces, read, more = [], isData }: List): unknown {
  if (pieces.length > 1) {
    const around = isData ? ['{"success":true,"data":[', ']}'] : ['[', ']']
    const texts = Readable.from(writeList({ pieces, read, more }, around, whoseWork()), { objectMode: false })
    return reply.type('application/json; charset=utf-8').send(texts)
  }
  const data = [...read(pieces[0] ?? []), ...more]
  return isData ? { success: true, data } : data
}

async function* writeList(
  { pieces, read, more = [] }: List,
  [start = '', end = '']: readonly string[],
  person: ReturnType<typeof whoseWork>,
) {
  yield start
  let isFirst = true
  const write = (records: readonly unknown[]) => {
    if (records.length === 0) return ''
    const text = records.map((record) => JSON.stringify(record)).join(',')
    const separator = isFirst ? '' : ','
    isFirst = false
    return separator + text
  }
  for (const ids of pieces) {
    await letOthersWork(person)
    yield write(read(ids))
  }
  yield write(more) + end
}
