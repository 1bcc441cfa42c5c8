import { generatePassword, hashPassword, isPassword } from './accounts/passwords'
import type { User } from './accounts/users'
import { FAMILIES } from './families'
import { normalizeEmail } from './ground/fields'
import type { Stored } from './ground/records'
import type { Platform } from './platform'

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
const HOST_FACT = 'demo-host'

/** Fills a new installation; in an older one it only applies an e-mail address or password that was asked for. */
export async function prepareDemoHost(
  platform: Platform,
  settings: DemoHostSettings,
  isForChecks: boolean,
): Promise<DemoHost | null> {
  const knownId = platform.records.fact(HOST_FACT)
  if (!knownId) {
    const password = settings.password || generatePassword()
    const email = normalizeEmail(settings.email || DEFAULT_EMAIL)
    await seed(platform, { email, passwordHash: await hashPassword(password) }, isForChecks)
    return settings.password ? { email } : { email, newPassword: password }
  }
  const host = platform.records.of<User>('user').get(knownId)
  return host && { email: (await applySettings(platform, host, settings)).email }
}

async function applySettings(
  { records }: Platform,
  host: Stored<User>,
  { email, password }: DemoHostSettings,
) {
  const changes: Partial<User> = {}
  if (email && normalizeEmail(email) !== host.email) changes.email = normalizeEmail(email)
  if (password && !(await isPassword(password, host.passwordHash)))
    changes.passwordHash = await hashPassword(password)
  return Object.keys(changes).length > 0 ? records.of<User>('user').update(host.id, changes) : host
}

/** Removes all records and seeds anew; the demo host signs in as before. */
export async function seedAgain(platform: Platform, isForChecks: boolean) {
  const { records } = platform
  const host = records.of<User>('user').get(records.fact(HOST_FACT) ?? '')
  records.removeAll()
  const { email = DEFAULT_EMAIL, passwordHash = null } = host ?? {}
  await seed(platform, { email, passwordHash }, isForChecks)
}

async function seed(platform: Platform, host: Pick<User, 'email' | 'passwordHash'>, isForChecks: boolean) {
  const { id: hostId } = platform.records
    .of<User>('user')
    .create({ ...host, name: 'Demo Host', ownsWorkspace: true })
  for (const family of FAMILIES) await family.seed?.(platform, { hostId, isForChecks })
  // Last, so that a seed which broke off is not taken for a finished one.
  platform.records.setFact(HOST_FACT, hostId)
}
