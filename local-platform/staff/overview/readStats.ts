/*
 * Builds the staff dashboard's figures by counting records. The ids of the synthetic accounts are
 * read first, and countHoldings then runs twice: once for all other owners and once for those
 * accounts, whose result only feeds the exclusion figures. Users are counted apart from this, in
 * countUsers, which also leaves out accounts in deletion.
 */
import type { PlatformAdminStats } from '@protocol/staff'
import { listUsersInDeletion } from '../../accounts/deletion/deletionRecord'
import { USERS } from '../../accounts/users/users'
import { countInTurn } from '../../ground/inPieces'
import { noneOf, oneOf, within } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { REAL_USERS, userFilters } from '../users/findUsers'
import { countAffiliates, countIssuedRewards } from './rewardFigures'
import { countHoldings, listLiveRooms, startOfToday } from './usage'

async function countUsers(platform: Platform) {
  const users = platform.records.of(USERS)
  const leaving = { id: oneOf(listUsersInDeletion(platform)) }
  // Accounts in deletion are subtracted rather than filtered out: 100 matches with 3 of them
  // leaving give 97. The list of leaving ids is read once, so all the user figures rest on the
  // same one.
  const count = async (match: object) =>
    (await countInTurn(users, { ...REAL_USERS, ...match })) -
    (await countInTurn(users, { ...REAL_USERS, ...match, ...leaving }))
  const { all, active, disabled, paused, staff } = userFilters(platform)
  return {
    total: await count(all),
    activeWeek: await count(active),
    activeToday: await count({ lastActiveAt: within({ from: startOfToday(platform) }) }),
    disabled: await count(disabled),
    paused: await count(paused),
    admins: await count(staff),
  }
}

/** The figures of the whole platform, counted from its records. What test accounts own is counted apart. */
export async function readStats(platform: Platform) {
  const { records } = platform
  const testIds = records
    .of(USERS)
    .list({ isSynthetic: true })
    .map(({ id }) => id)
  // Integrations have their own heading in the result and are taken out here. The remaining fields
  // are spread into studio, so a field added to countHoldings appears there too.
  const { integrations, ...holdings } = await countHoldings(platform, noneOf(testIds))
  const ofTests = await countHoldings(platform, oneOf(testIds))
  return {
    users: await countUsers(platform),
    studio: {
      ...holdings,
      liveRooms: listLiveRooms(platform).filter(({ ownerId }) => !testIds.includes(ownerId)).length,
      failedRecordings: await countInTurn(records.of(RECORDINGS), {
        status: 'failed',
        ownerId: noneOf(testIds),
      }),
    },
    integrations: { connected: integrations },
    affiliates: countAffiliates(platform),
    tokens: countIssuedRewards(platform),
    dataQuality: {
      syntheticUsersExcluded: testIds.length,
      syntheticMeetingsExcluded: ofTests.rooms,
      syntheticRecordingsExcluded: ofTests.recordings,
    },
  } satisfies PlatformAdminStats
}
