import { seedPerson } from '../users/seedPerson'
import type { User } from '../users/users'
import type { Family, Platform } from '../../platform'
import { factorRoutes } from './factorRoutes'
import { hideAppKey, saveFactor } from './factors'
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

const DAY_MS = 86_400_000

/** People with a second factor of every kind. */
function seedPeople(platform: Platform, hostId: string) {
  const { clock } = platform
  const create = seedPerson(platform, hostId)
  const person = (name: string, more: Partial<User> = {}) => create(name, { ownsWorkspace: true, ...more }).id
  const appKey = hideAppKey(platform, SEEDED_APP_KEY)
  saveFactor(platform, person('Tess Texts'), { phone: '+12015550123' })
  saveFactor(platform, person('Otto Authenticator'), { appKey })
  saveFactor(platform, person('Bea Both'), { phone: '+12015550124', appKey })
  saveFactor(platform, person('Simon Staffcodes', { adminRole: 'admin' }), { phone: '+12015550125' })
  person('Emil Enrol', { secondFactorDueAt: clock.isoNow() })
  person('Greta Grace', { secondFactorDueAt: new Date(clock.now() + 3 * DAY_MS).toISOString() })
}
