import { generatePassword, hashPassword, isPassword } from './accounts/users/passwords'
import { type User, USERS } from './accounts/users/users'
import { FAMILIES } from './families'
import { normalizeEmail } from './ground/http/fields'
import type { Stored } from './ground/storage/records'
import type { Platform } from './platform'
import { StartProblem } from './ground/storage/database'

export interface DemoHostSettings {
  email?: string
  password?: string
}

export interface DemoHost {
  email: string
  /** Only when it was made up just now: nobody can read it later. */
  newPassword?: string
}

const DEFAULT_EMAIL = 'host@example.com'
const HOST_FACT = 'seeded-host'

/** As seeded or set at a start: what a new seed begins with, whatever happened to the account since. */
interface SeededHost extends Pick<User, 'email' | 'passwordHash'> {
  id: string
  isForChecks: boolean
}

const readHost = ({ records }: Platform) => JSON.parse(records.fact(HOST_FACT) ?? 'null') as SeededHost | null
const keepHost = ({ records }: Platform, { id, email, passwordHash }: Stored<User>, isForChecks: boolean) =>
  records.setFact(HOST_FACT, JSON.stringify({ id, email, passwordHash, isForChecks } satisfies SeededHost))

/** Fills a new installation; in an older one it only applies an e-mail address or password that was asked for. */
export async function prepareDemoHost(
  platform: Platform,
  settings: DemoHostSettings,
  isForChecks: boolean,
): Promise<DemoHost | null> {
  const seeded = readHost(platform)
  if (!seeded) {
    // A seed that broke off on a full disk has left a host whose password nobody knows.
    platform.records.removeAll()
    const password = settings.password || generatePassword()
    const email = normalizeEmail(settings.email || DEFAULT_EMAIL)
    await seed(platform, { email, passwordHash: await hashPassword(password) }, isForChecks)
    return settings.password ? { email } : { email, newPassword: password }
  }
  if (isForChecks && !seeded.isForChecks) {
    throw new StartProblem(
      'This data folder holds other data. Add --fresh to replace it, or name another with HALVO_DATA.',
    )
  }
  const host = platform.records.of(USERS).get(seeded.id)
  if (!host) return null
  const changes = await changesFor(host, settings)
  if (Object.keys(changes).length === 0) return { email: host.email }
  const changed = platform.records.of(USERS).update(host.id, changes)
  keepHost(platform, changed, seeded.isForChecks)
  return { email: changed.email }
}

async function changesFor(host: Stored<User>, { email, password }: DemoHostSettings): Promise<Partial<User>> {
  const changes: Partial<User> = {}
  if (email && normalizeEmail(email) !== host.email) changes.email = normalizeEmail(email)
  if (password && !(await isPassword(password, host.passwordHash))) {
    changes.passwordHash = await hashPassword(password)
  }
  return changes
}

/** Removes all records and seeds anew; the demo host signs in as after the start. */
export async function seedAgain(platform: Platform) {
  const seeded = readHost(platform)
  if (!seeded) return
  platform.records.removeAll()
  await seed(platform, seeded, seeded.isForChecks)
}

async function seed(
  platform: Platform,
  { email, passwordHash }: Pick<User, 'email' | 'passwordHash'>,
  isForChecks: boolean,
) {
  const users = platform.records.of(USERS)
  const host = users.create({ email, passwordHash, name: 'Demo Host', ownsWorkspace: true })
  for (const family of FAMILIES) await family.seed?.(platform, { hostId: host.id, isForChecks })
  // Last, so that a seed which broke off is not taken for a finished one.
  keepHost(platform, host, isForChecks)
}
