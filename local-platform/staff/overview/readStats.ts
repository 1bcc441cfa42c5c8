import type { PlatformAdminStats } from '@protocol/staff'
import { USERS } from '../../accounts/users/users'
import { noneOf, oneOf, within } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { REAL_USERS, userFilters } from '../users/findUsers'
import { countAffiliates, countIssuedRewards } from './rewardFigures'
import { countHoldings, listLiveRooms, startOfToday } from './usage'

function countUsers(platform: Platform) {
  const count = (match: object) => platform.records.of(USERS).count({ ...REAL_USERS, ...match })
  const { all, active, disabled, paused, staff } = userFilters(platform)
  return {
    total: count(all),
    activeWeek: count(active),
    activeToday: count({ lastActiveAt: within({ from: startOfToday(platform) }) }),
    disabled: count(disabled),
    paused: count(paused),
    admins: count(staff),
  }
}

/** The figures of the whole platform, counted from its records. What test accounts own is counted apart. */
export function readStats(platform: Platform) {
  const { records } = platform
  const testIds = records
    .of(USERS)
    .list({ isSynthetic: true })
    .map(({ id }) => id)
  const { integrations, ...holdings } = countHoldings(platform, noneOf(testIds))
  const ofTests = countHoldings(platform, oneOf(testIds))
  return {
    users: countUsers(platform),
    studio: {
      ...holdings,
      liveRooms: listLiveRooms(platform).filter(({ ownerId }) => !testIds.includes(ownerId)).length,
      failedRecordings: records.of(RECORDINGS).count({ status: 'failed', ownerId: noneOf(testIds) }),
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
