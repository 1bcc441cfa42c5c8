import { isRecord, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import type { Caller } from '../../accounts/users/callers'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { forbidden } from '../../ground/refusal'
import { Denied } from '../../live/socket/denied'
import type { Seat } from '../../live/socket/seat'
import type { Platform } from '../../platform'
import { ELEMENTS, sharedWith } from '../../workspace/elements/libraryRecords'
import { lettersOf } from '../../workspace/entities/platformFields'
import { managesSelling } from './paymentAccount'

type Ground = Pick<Platform, 'records'>

/** Every text by which an element says how its buyers pay, however it spells and nests that. */
function payeesIn(value: unknown, isInside = false): string[] {
  if (Array.isArray(value)) return value.flatMap((entry) => payeesIn(entry, isInside))
  if (!isRecord(value)) return isInside && textOf(value).trim() ? [textOf(value).trim()] : []
  return Object.entries(value).flatMap(([key, inner]) =>
    isInside && key === 'type' ? [] : payeesIn(inner, isInside || lettersOf(key) === 'paymentmethods'),
  )
}

/**
 * Whether a checkout pays only whom checkouts of this account pay already, or those that were shared with it. So
 * somebody who may not say whom a checkout pays can still change, copy and show one.
 */
function paysOnlyKnown(ground: Ground, ownerId: string, element: unknown): boolean {
  const payees = payeesIn(element)
  if (payees.length === 0) return true
  const own = ground.records.of(ELEMENTS).list({ ownerId, type: 'checkout' })
  const shared = sharedWith(ground, ownerId).flatMap(({ elements }) => elements)
  const known = new Set(payeesIn([...own, ...shared.filter(({ type }) => type === 'checkout')]))
  return payees.every((payee) => known.has(payee))
}

/** An element's data without whom it pays: a copy in another account sells for that account. */
export function withoutPayees(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutPayees)
  if (!isRecord(value)) return value
  const kept = Object.entries(value).filter(([key]) => lettersOf(key) !== 'paymentmethods')
  return Object.fromEntries(kept.map(([key, inner]) => [key, withoutPayees(inner)]))
}

/** Whether somebody in a room manages what its workspace sells; running the room is not enough. */
export function sellsInRoom({ live, room, place }: Seat): boolean {
  if (place.standing === 'owner') return true
  const userId = place.person.accountUserId
  const member =
    place.standing &&
    live.platform.records
      .of(TEAM_MEMBERS)
      .find({ userId: userId ?? '', ownerId: room.ownerId, status: 'active' })
  return !!member && managesSelling({ role: member.role, member })
}

const MAY_NOT_NAME = text('Only those who manage sales can change whom a checkout pays.')

/** Lets nobody else say whom a checkout pays when it is stored … */
export function needPayeesToStore(ground: Ground, caller: Caller, element: unknown): void {
  if (!managesSelling(caller) && !paysOnlyKnown(ground, caller.accountId, element))
    throw forbidden(MAY_NOT_NAME)
}

/** … or on a stage. */
export function needKnownPayees(seat: Seat, element: unknown): void {
  if (!sellsInRoom(seat) && !paysOnlyKnown(seat.live.platform, seat.room.ownerId, element))
    throw new Denied('not_allowed', MAY_NOT_NAME)
}
