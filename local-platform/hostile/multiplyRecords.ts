import Database from 'libsql'
import { nextPiece } from '../ground/inPieces'
import type { TestPlatform } from '../startTestPlatform'
import { kindsMadeByHand } from './junk'

interface Copied {
  kind: string
  id: string
  ownerId: string
}

/** Records of which there is one for each of something else, or a limit of their route. */
const FEW =
  'recording-words registration-versions reward-achievements second-factor affiliate agency ledger-balance payment-account payout workspace contract-folder streaming-destination'
/** What names something that each record has of its own. */
const OWN_FIELDS = ['sessionId', 'sessionGroupId', 'groupId', 'visitId']

/** Gives the account that has most of a kind many more of it, as years or a script do. Answers what was copied. */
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
    // The server closes a connection that it has not looked at for seconds.
    await nextPiece()
  }
  database.close()
  return [...most.values()]
}
