import Database from 'libsql'
import { letOthersWork } from '../ground/inPieces'
import type { TestPlatform } from '../startTestPlatform'
import { kindsMadeByHand } from './junk'

interface Copied {
  kind: string
  id: string
  ownerId: string
}

/**
 * Kinds that can't be many: there is one record for each of something else, or the route has a
 * limit.
 */
const FEW =
  'recording-words registration-versions reward-achievements second-factor affiliate agency ledger-balance payment-account payout workspace contract-folder streaming-destination'
/** Fields with an id that must be different in each record. */
const OWN_FIELDS = ['sessionId', 'sessionGroupId', 'groupId', 'visitId']

/**
 * For each kind of record, multiplies those of the account that has the most, as if after years or
 * by a script. Returns what was copied.
 */
export async function multiplyRecords({ dataFolder }: TestPlatform, times: number): Promise<Copied[]> {
  const database = new Database(`${dataFolder}/platform.db`)
  const held = database
    .prepare(
      `SELECT kind, max(id) AS id, owner_id AS ownerId FROM records
        WHERE owner_id IS NOT NULL GROUP BY kind, owner_id ORDER BY count(*)`,
    )
    .all() as Copied[]
  const excepted = [...FEW.split(' '), ...kindsMadeByHand()]
  const most = new Map(held.filter(({ kind }) => !excepted.includes(kind)).map((one) => [one.kind, one]))
  const ownFields = OWN_FIELDS.map((field) => `, '$.${field}', copy.id`).join('')
  const copy = database.prepare(`
    WITH RECURSIVE counter(count) AS (SELECT 1 UNION ALL SELECT count + 1 FROM counter WHERE count < ?),
      copy AS MATERIALIZED (SELECT substr(?, 1, 14) || lower(hex(randomblob(5))) AS id FROM counter)
    INSERT INTO records (kind, id, owner_id, body)
      SELECT kind, copy.id, owner_id, json_replace(body, '$.id', copy.id${ownFields})
      FROM copy JOIN records WHERE kind = ? AND records.id = ?`)
  for (const { kind, id } of most.values()) {
    copy.run([times, id, kind, id])
    // Otherwise the server would close the connection after some seconds of silence.
    await letOthersWork()
  }
  database.close()
  return [...most.values()]
}
