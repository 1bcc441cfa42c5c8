import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { type Stored, recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** What somebody allowed a service: first as a code that the service exchanges, then as its access. */
export interface Grant {
  userId: string
  clientId: string
  redirectUri: string
  scope: string
  codeDigest: string | null
  codeExpiresAt: string
  accessDigest: string | null
}

export const GRANTS = recordKind<Grant>('oauth-grant', ['codeDigest', 'accessDigest'])

const CODE_LIFE_MS = 10 * 60_000

const grantsIn = ({ records }: Pick<Platform, 'records'>) => records.of(GRANTS)

type Wish = Pick<Grant, 'userId' | 'clientId' | 'redirectUri' | 'scope'>

export function issueCode(platform: Platform, wish: Wish): string {
  const code = newSecret()
  grantsIn(platform).create({
    ...wish,
    ownerId: wish.userId,
    codeDigest: digestOf(code),
    codeExpiresAt: platform.clock.isoIn(CODE_LIFE_MS),
    accessDigest: null,
  })
  return code
}

/** The access for a code, once, for the client and address that it was made for; else null. */
export function exchangeCode(platform: Platform, code: string, clientId: string, redirectUri: string) {
  const grant = grantsIn(platform).find({ codeDigest: digestOf(code), clientId, redirectUri })
  if (!grant || Date.parse(grant.codeExpiresAt) <= platform.clock.now()) return null
  const accessToken = newSecret()
  grantsIn(platform).update(grant.id, { codeDigest: null, accessDigest: digestOf(accessToken) })
  return { accessToken, scope: grant.scope, userId: grant.userId }
}

/** What a service may do with its access token. */
export const findGrant = (platform: Pick<Platform, 'records'>, accessToken: string): Stored<Grant> | null =>
  accessToken ? grantsIn(platform).find({ accessDigest: digestOf(accessToken) }) : null
