/*
 * Joins the second factor to the platform: it registers the factor, recovery and settings routes
 * and, for checks only, seeds people in each situation that a sign-in can meet. Four of them get a
 * stored factor; the other two have only a due time, one now and one in three days.
 */
import { DAY_MS } from '@protocol/durations'
import type { Family, Platform } from '../../platform'
import { seedPerson } from '../users/seedPerson'
import type { User } from '../users/users'
import { factorRoutes } from './factorRoutes'
import { FACTORS, encryptAppKey } from './factors'
import { recoveryRoutes } from './recovery/recoveryRoutes'
import { settingsRoutes } from './settingsRoutes'

export const secondFactorFamily: Family = {
  routes(api, platform) {
    factorRoutes(api, platform)
    recoveryRoutes(api, platform)
    settingsRoutes(api, platform)
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedPeople(platform, hostId)
  },
}

/** For checks by hand: the key that Otto and Bea have in their authenticator app. */
export const SEEDED_APP_KEY = 'HALVOCHECKSHALVOCHECKSHALVOCHECK'

/** People with a second factor of every kind. */
function seedPeople(platform: Platform, hostId: string) {
  const { clock, records } = platform
  const create = seedPerson(platform, hostId)
  const person = (name: string, more: Partial<User> = {}) => create(name, { ownsWorkspace: true, ...more }).id
  // The given ways are spread last and so replace the nulls. A last step of -1 lies before any
  // real time step, so the first app code is not taken for a used one.
  const own = (userId: string, ways: { phone?: string; appKey?: string }) =>
    records
      .of(FACTORS)
      .create({ ownerId: userId, userId, phone: null, appKey: null, lastAppStep: -1, ...ways })
  const appKey = encryptAppKey(platform, SEEDED_APP_KEY)
  own(person('Tess Texts'), { phone: '+12015550123' })
  own(person('Otto Authenticator'), { appKey })
  own(person('Bea Both'), { phone: '+12015550124', appKey })
  own(person('Simon Staffcodes', { adminRole: 'admin' }), { phone: '+12015550125' })
  person('Emil Enrol', { secondFactorDueAt: clock.isoNow() })
  person('Greta Grace', { secondFactorDueAt: clock.isoIn(3 * DAY_MS) })
}
