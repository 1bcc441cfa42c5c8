import { deletionOf } from '../../accounts/deletion/deletionRecord'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from './roomRecord'

interface FormerAddress {
  permalink: string
  /** Led to a room where a clinic's doctors see patients, who may still have links to it. */
  wasForPatients?: boolean
}

const FORMER_ADDRESSES = recordKind<FormerAddress>('former-room-address', ['permalink'])

/** Otherwise somebody could reserve any number of addresses by renaming a room again and again. */
const MAX_KEPT = 50

type Ground = Pick<Platform, 'records'>

/** Links to an address outlive it. Only the workspace that had it gets it again, or old links would lead to strangers. */
export function keepFormerAddress(
  { records }: Ground,
  { ownerId, roomPermalink: permalink }: Pick<Stored<Room>, 'ownerId' | 'roomPermalink'>,
  { wasForPatients }: Pick<FormerAddress, 'wasForPatients'>,
) {
  if (!permalink) return
  const addresses = records.of(FORMER_ADDRESSES)
  const isOwnerGoing = ownerId !== null && deletionOf({ records }, ownerId) !== null
  addresses.removeWhere({ permalink })
  addresses.create({ ownerId: isOwnerGoing ? null : ownerId, permalink, wasForPatients })
  if (isOwnerGoing) return
  for (const { id } of addresses.list({ ownerId }).slice(0, -MAX_KEPT)) addresses.remove(id)
}

/** Reserves the addresses of a deleted account, so that nobody can get them. */
export function reserveForNobody({ records }: Ground, ownerId: string) {
  const addresses = records.of(FORMER_ADDRESSES)
  for (const { id } of addresses.list({ ownerId })) addresses.update(id, { ownerId: null })
}

/** Whether a room has given up this address. */
export const isFormerAddress = ({ records }: Ground, permalink: string): boolean =>
  records.of(FORMER_ADDRESSES).find({ permalink }) !== null

/** Whether patients may still have links to an address that their doctor's room has given up. */
export const mayPatientsHave = ({ records }: Ground, permalink: string): boolean =>
  records.of(FORMER_ADDRESSES).find({ permalink })?.wasForPatients === true

/** Whether an address once led to a room of another workspace, or of one that is gone. */
export function isSomebodysFormerAddress(
  { records }: Ground,
  permalink: string,
  ownerId: string | null,
): boolean {
  const former = records.of(FORMER_ADDRESSES).find({ permalink })
  return former !== null && (former.ownerId === null || former.ownerId !== ownerId)
}
