import type { AnyRecord } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { reviseUploadedContract } from '../../contracts/earlier/uploadedContracts'
import { needNoGuestSignature } from '../../contracts/element/storedContracts'
import { reviseCampaign } from '../../events/registrants/followUpCampaign'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { reviseElement } from '../elements/reviseElement'
import { withoutPlatformFields } from './platformFields'

/** Somebody's request to store a new record, or to change one. */
export interface EntityWrite {
  platform: Platform
  caller: Caller
  /** The address that the request came from. */
  ip: string
  /** The fields that it names, each under one name. */
  content: AnyRecord
  stored: Stored<AnyRecord> | null
}

/**
 * Checks for kinds where the allowed content depends on the rest of the record, or on the person.
 * Each returns what is stored, or refuses.
 */
const REVISIONS: ReadonlyMap<string, (write: EntityWrite) => AnyRecord> = new Map([
  ['element', reviseElement],
  ['contract', reviseUploadedContract],
  ['follow-up-campaign', reviseCampaign],
])

/** Refuses to delete records that are also evidence for somebody else. */
export function needRemovable(kind: string, record: AnyRecord): void {
  if (kind === 'element' && record.type === 'contract') needNoGuestSignature(record)
}

/** The content that is stored. Every record from outside goes through here, new or changed. */
export function reviseWrite(kind: string, write: EntityWrite): AnyRecord {
  const content = withoutPlatformFields(kind, write.content)
  return REVISIONS.get(kind)?.({ ...write, content }) ?? content
}
