import { textOf } from '@protocol/fields'
import { parseUrl } from '@/lib/links/parseUrl'
import type { Platform } from '../../platform'

const PURPOSE = 'web-proxy'
const LIFE_SECONDS = 600
/** A page keeps the token of its links for as long as it stands on stage. */
const LINKS_LIFE_SECONDS = 12 * 3600
const HEADER = Buffer.from(JSON.stringify({ alg: 'HS256', typ: 'JWT' })).toString('base64url')

/** What a proxy token allows. */
export interface ProxyPass {
  /** Whose requests are counted: a person, or a room. */
  holder: string
  /** The one site that may be asked; a room's token opens no other. */
  site?: string
}

type Sealing = Pick<Platform, 'seals' | 'clock'>

/** The site of an address: its host, with or without "www.". */
export const siteOf = (address: unknown): string =>
  parseUrl(textOf(address))?.host.replace(/^www\./, '') ?? ''

/** A token for the web proxy and nothing else. Pages read its `exp` to renew it in time. */
export const signProxyToken = ({ seals, clock }: Sealing, pass: ProxyPass, lifeSeconds = LIFE_SECONDS) =>
  `${HEADER}.${seals.seal(PURPOSE, { ...pass, exp: Math.floor(clock.now() / 1000) + lifeSeconds })}`

/** The token with which people follow the links of a page that they see through the proxy. It opens that site alone. */
export const signLinksToken = (platform: Sealing, holder: string, page: URL) =>
  signProxyToken(platform, { holder, site: siteOf(page.href) }, LINKS_LIFE_SECONDS)

/** What a token allows; null when it is not ours or has run out. */
export function readProxyToken({ seals, clock }: Sealing, token: unknown): ProxyPass | null {
  const pass = seals.open<ProxyPass & { exp: number }>(PURPOSE, textOf(token).replace(`${HEADER}.`, ''))
  return pass && pass.exp * 1000 > clock.now() ? pass : null
}
