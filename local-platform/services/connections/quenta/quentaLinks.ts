import { QUENTA_TOKEN_PREFIX, type QuentaSyncSettings } from '@protocol/connections'
import { text } from '@/lib/language/text'
import { recordKind, type Stored } from '../../../ground/storage/records'
import type { Platform } from '../../../platform'
import { isMakerUnknown } from '../integrators'

export interface QuentaLink {
  hiddenToken: string
  baseUrl: string
  syncSettings: QuentaSyncSettings
  isTokenRejected: boolean
  /** When Quenta last accepted the token. */
  checkedAt: string
  createdBy?: string
}

export const QUENTA_LINKS = recordKind<QuentaLink>('quenta-link')
export const QUENTA_TOKEN_PURPOSE = 'quenta token'
export const TOKEN_REJECTED = text('Quenta did not accept the API token.')
export const UNREACHABLE = text('Quenta could not be reached.')

const TOKEN_FORM = new RegExp(`^${QUENTA_TOKEN_PREFIX}\\w{16,200}$`)

type QuentaAnswer = 'accepted' | 'refused' | 'silent'

/** What Quenta says to a token. Switches for tests: "quenta.refused", "quenta.silent". */
export function askQuenta({ faults }: Platform, token: string): QuentaAnswer {
  if (faults.switched('quenta.silent')) return 'silent'
  return TOKEN_FORM.test(token) && !faults.switched('quenta.refused') ? 'accepted' : 'refused'
}

export function findQuentaLink(platform: Platform, ownerId: string): Stored<QuentaLink> | null {
  const link = platform.records.of(QUENTA_LINKS).find({ ownerId })
  return link && !isMakerUnknown(platform, link) ? link : null
}

/** Asks with the stored token, and keeps the answer as the link's health. */
export function checkQuentaLink(platform: Platform, link: Stored<QuentaLink>): QuentaAnswer {
  const links = platform.records.of(QUENTA_LINKS)
  // A token that can't be read any more counts as refused, so that the host connects again.
  const token = platform.seals.decryptIfKnown(QUENTA_TOKEN_PURPOSE, link.hiddenToken) ?? ''
  const answer = askQuenta(platform, token)
  if (answer === 'refused') links.update(link.id, { isTokenRejected: true })
  if (answer === 'accepted')
    links.update(link.id, { isTokenRejected: false, checkedAt: platform.clock.isoNow() })
  return answer
}
