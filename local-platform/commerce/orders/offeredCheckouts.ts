import { type AnyRecord, idText } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { recordKind } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { ELEMENTS, sharedWith } from '../../workspace/elements/libraryRecords'

/** When a checkout was last seen on a stage. */
interface Offer {
  elementId: string
  seenAt: number
}

export const OFFERS = recordKind<Offer>('checkout-offer', ['elementId'])

/** People may finish a checkout that was removed from the stage, or whose meeting has ended. */
const STANDS_MS = 3_600_000
const NOTED_EVERY_MS = 60_000

export function isCheckoutOnStage(platform: Platform, roomId: string, elementId: string): boolean {
  const stages = Object.values(liveOf(platform).rooms.byId(roomId)?.state?.stages ?? {})
  return stages.some(({ elements }) =>
    elements.some(({ id, type }) => id === elementId && type === 'checkout'),
  )
}

/**
 * Whether a workspace sells with a checkout: its own, or one that another account has shared with
 * it.
 */
const sellsAt = (platform: Platform, accountId: string, elementId: string, ownerId: string | null) =>
  accountId === ownerId ||
  sharedWith(platform, accountId).some(({ elements }) => elements.some(({ id }) => id === elementId))

/**
 * Notes when checkouts leave a stage, if people have opened them. Somebody may have done so hours
 * ago, and is ordering now.
 */
export function noteLastOffer(
  platform: Platform,
  room: { ownerId: string | null },
  gone: readonly StageElement[],
): void {
  const offers = platform.records.of(OFFERS)
  for (const { id: elementId, type } of gone) {
    const known = type === 'checkout' && offers.find({ elementId })
    if (known && sellsAt(platform, room.ownerId ?? '', elementId, known.ownerId))
      offers.update(known.id, { seenAt: platform.clock.now() })
  }
}

/**
 * Whether people can buy with a checkout. One that is only in the library is visible to hosts
 * alone.
 */
export function isOffered(platform: Platform, sent: AnyRecord): boolean {
  const [elementId, room] = [idText(sent.elementId), findRoomRecord(platform, idText(sent.eventId))]
  const offers = platform.records.of(OFFERS)
  const known = offers.find({ elementId })
  const now = platform.clock.now()
  const ownerId = platform.records.of(ELEMENTS).get(elementId)?.ownerId ?? null
  const isShown =
    room !== null &&
    isCheckoutOnStage(platform, room.id, elementId) &&
    sellsAt(platform, room.ownerId ?? '', elementId, ownerId)
  if (!isShown) return !!known && now < known.seenAt + STANDS_MS
  if (!known) offers.create({ ownerId, elementId, seenAt: now })
  else if (known.seenAt < now - NOTED_EVERY_MS) offers.update(known.id, { seenAt: now })
  return true
}
