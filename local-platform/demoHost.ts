import { FACTORS } from './accounts/second-factor/factors'
import { replacePassword } from './accounts/users/accountPassword'
import { generatePassword, hashPassword, isPassword } from './accounts/users/passwords'
import { type User, USERS } from './accounts/users/users'
import { FAMILIES } from './families'
import { normalizeEmail } from './ground/http/fields'
import { StartProblem } from './ground/storage/database'
import type { Platform } from './platform'
import { ROOMS } from './workspace/rooms/roomRecord'

export interface DemoHostSettings {
  email?: string
  password?: string
}

export interface DemoHost {
  email: string
  /** Only when the password was generated at this start. It can't be read later. */
  newPassword?: string
  /** Whether the host has changed the password that the settings name. */
  hasOtherPassword?: boolean
  /** Where guests reach the host's first room; empty once that is gone. */
  roomPath: string
  /** How long ago the records were made, for sample data grows old. */
  ageMs: number
}

/** "checks": many records in odd states, for tests. "sample": one small business with weeks of life behind it. */
const SEED_KINDS = ['demo', 'checks', 'sample'] as const

export type SeedKind = (typeof SEED_KINDS)[number]

export const isSeedKind = (name: string): name is SeedKind => SEED_KINDS.some((kind) => kind === name)

const DEFAULT_EMAIL = 'host@example.com'
const HOST_FACT = 'seeded-host'

/**
 * The account as it was seeded, or as a later start set it. A new seed begins with these, whatever
 * the host has changed since.
 */
interface SeededHost extends Pick<User, 'email' | 'passwordHash'> {
  id: string
  kind: SeedKind
  seededAt: number
}

const readHost = ({ records }: Pick<Platform, 'records'>) =>
  JSON.parse(records.fact(HOST_FACT) ?? 'null') as SeededHost | null
const keepHost = ({ records }: Platform, host: SeededHost) => records.setFact(HOST_FACT, JSON.stringify(host))

/** Whether an earlier start has filled this installation. */
export const isSeeded = (ground: Pick<Platform, 'records'>): boolean => readHost(ground) !== null

/** Fills a new installation; in an older one it only applies an email address or password that was asked for. */
export async function prepareDemoHost(
  platform: Platform,
  settings: DemoHostSettings,
  kind: SeedKind = 'demo',
): Promise<DemoHost | null> {
  const seeded = readHost(platform)
  if (!seeded) {
    // An earlier seed may have stopped halfway, on a full disk for example. Its host has a password
    // that nobody knows.
    platform.records.removeAll()
    const password = settings.password || generatePassword()
    const email = normalizeEmail(settings.email || DEFAULT_EMAIL)
    const host = await seed(platform, { email, passwordHash: await hashPassword(password), kind })
    return { ...describeHost(platform, host), ...(!settings.password && { newPassword: password }) }
  }
  if (kind !== 'demo' && seeded.kind !== kind) {
    throw new StartProblem(
      'This data folder holds other data. Add --fresh to replace it, or name another with HALVO_DATA.',
    )
  }
  const host = platform.records.of(USERS).get(seeded.id)
  if (!host) return null
  const { password } = settings
  // Apply a password from the settings only when it is new there. The host may have changed theirs
  // since, because others knew it.
  const isNewWish = password && !(await isPassword(password, seeded.passwordHash))
  const passwordHash = isNewWish ? await hashPassword(password) : seeded.passwordHash
  const hasOtherPassword = !isNewWish && password && !(await isPassword(password, host.passwordHash))
  const wanted = { ...seeded, email: normalizeEmail(settings.email || host.email), passwordHash }
  if (wanted.email !== host.email && platform.records.of(USERS).find({ email: wanted.email }))
    throw new StartProblem(`HALVO_DEMO_EMAIL names the first account, and "${wanted.email}" has another one.`)
  platform.records.transaction(() => {
    if (wanted.email !== host.email) platform.records.of(USERS).update(host.id, { email: wanted.email })
    if (isNewWish) {
      // The second factor goes, too: the only person of an installation may have lost the phone,
      // and nobody else could let them in.
      platform.records.of(FACTORS).removeWhere({ userId: host.id })
      replacePassword(platform, platform.records.of(USERS).need(host.id), passwordHash ?? '')
    }
    keepHost(platform, wanted)
  })
  return { ...describeHost(platform, wanted), ...(hasOtherPassword && { hasOtherPassword }) }
}

/** Makes the next start seed again, like the first one. */
export const forgetDemoHost = ({ records }: Platform): void => records.setFact(HOST_FACT, 'null')

const describeHost = ({ records, clock }: Platform, { id, email, seededAt }: SeededHost): DemoHost => ({
  email,
  roomPath: records.of(ROOMS).find({ ownerId: id })?.roomPermalink ?? '',
  ageMs: clock.now() - seededAt,
})

/**
 * Removes all records and seeds again, with the same kind unless told; the demo host signs in as
 * after the start.
 */
export async function seedAgain(platform: Platform, kind?: SeedKind) {
  const seeded = readHost(platform)
  if (!seeded) return
  platform.records.removeAll()
  await seed(platform, { ...seeded, kind: kind ?? seeded.kind })
}

async function seed(
  platform: Platform,
  { email, passwordHash, kind }: Pick<SeededHost, 'email' | 'passwordHash' | 'kind'>,
): Promise<SeededHost> {
  const fillFor = async (name: string) => {
    const host = platform.records.of(USERS).create({ email, passwordHash, name, ownsWorkspace: true })
    for (const family of FAMILIES)
      await family.seed?.(platform, { hostId: host.id, isForChecks: kind === 'checks' })
    return host
  }
  // The sample's code is loaded only when it is needed.
  const { id } =
    kind === 'sample'
      ? await (await import('./sample/playSampleStory')).playSampleStory(platform, fillFor)
      : await fillFor('Demo Host')
  // Last, so that a seed which broke off is not taken for a finished one.
  const host = { id, email, passwordHash, kind, seededAt: platform.clock.now() }
  keepHost(platform, host)
  return host
}
