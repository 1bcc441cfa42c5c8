import { type AnyRecord, isRecord, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { isUsableEmail } from '@/elements/records/selling/paymentMethods'
import { text } from '@/lib/language/text'
import { isWebAddress } from '@/lib/links/parseUrl'
import { normalizeStageElement } from '@/realtime/room/records/elements/stageElements'
import { type Caller, isOwnRecord } from '../../accounts/users/callers'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { TEAM_MEMBERS, type User, USERS } from '../../accounts/users/users'
import { isOfWorkspace } from '../../contracts/element/storedContracts'
import { normalizeEmail } from '../../ground/http/fields'
import type { Stored } from '../../ground/storage/records'
import { Denied } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import { ELEMENTS, sharedWith } from '../../workspace/elements/libraryRecords'
import { lettersOf } from '../../workspace/entities/platformFields'
import { forSellers, managesSelling } from './paymentAccount'

type Ground = Pick<Platform, 'records'>

/**
 * All texts in an element that say who is paid, in any spelling or nesting of `paymentMethods`.
 * Plain lists of words, for example in auctions, only name ways to pay.
 */
function payeesIn(value: unknown, isInside = false): string[] {
  if (Array.isArray(value))
    return value.flatMap((entry) => (typeof entry === 'string' ? [] : payeesIn(entry, isInside)))
  if (!isRecord(value)) return isInside && textOf(value).trim() ? [textOf(value).trim()] : []
  return Object.entries(value).flatMap(([key, inner]) =>
    isInside && key === 'type' ? [] : payeesIn(inner, isInside || lettersOf(key) === 'paymentmethods'),
  )
}

/**
 * The payees of an element that none of these checkouts has. Elements without payees may always be
 * changed, copied and shown.
 */
function newPayeesIn(element: unknown, checkouts: () => readonly unknown[]): string[] {
  const payees = new Set(payeesIn(element))
  if (payees.size === 0) return []
  const known = new Set(payeesIn(checkouts()))
  return [...payees].filter((payee) => !known.has(payee))
}

const checkoutsOf = ({ records }: Ground, ownerId: string) =>
  records.of(ELEMENTS).list({ ownerId, type: 'checkout' })

/** Removes the payees from an element's data. A copy in another account sells for that account. */
export function withoutPayees(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutPayees)
  if (!isRecord(value)) return value
  const kept = Object.entries(value).filter(([key]) => lettersOf(key) !== 'paymentmethods')
  return Object.fromEntries(kept.map(([key, inner]) => [key, withoutPayees(inner)]))
}

/** Whether somebody in a room manages what its workspace sells; running the room is not enough. */
export function sellsInRoom({
  live,
  room,
  participant,
}: Pick<RoomCaller, 'live' | 'room' | 'participant'>): boolean {
  if (participant.standing === 'owner') return true
  const userId = participant.person.accountUserId
  const member =
    participant.standing &&
    live.platform.records
      .of(TEAM_MEMBERS)
      .find({ userId: userId ?? '', ownerId: room.ownerId, status: 'active' })
  return !!member && managesSelling({ role: member.role, member })
}

const MAY_NOT_LINK = text('Only the host and their team can change where a button or code leads.')
const MAY_NOT_NAME = text('Only those who manage sales can change whom a checkout pays.')

/**
 * Whether a payee is an address that can be paid, however it is written: `"me"@example.com` is one,
 * too.
 */
const isAccount = (payee: string): boolean => isUsableEmail(payee) || isWebAddress(payee)

/** The outside accounts that stored checkouts pay, apart from the owner's own address. */
export const otherPayeesOf = (platform: Ground, { id, email }: Stored<User>): string[] => [
  ...new Set(
    payeesIn(checkoutsOf(platform, id)).filter(
      (payee) => isAccount(payee) && normalizeEmail(payee) !== email,
    ),
  ),
]

/**
 * Tells the owner, because an open session is enough to change who is paid, and a colleague may
 * leave later.
 */
function tellOfNewAccounts(platform: Platform, ownerId: string, payees: readonly string[]): void {
  const accounts = payees.filter(isAccount)
  if (accounts.length === 0) return
  sendSecurityNotice(platform, platform.records.of(USERS).need(ownerId), {
    subject: 'A checkout pays a new account',
    lines: [`What customers pay at one of your checkouts now goes to ${accounts.join(', ')}.`],
  })
}

/**
 * Refuses new payees in a stored checkout, unless the caller manages sales.
 * In a new checkout or one that they created, others may use the payees of the account's other
 * checkouts.
 */
export function needPayeesToStore(
  platform: Platform,
  caller: Caller,
  element: unknown,
  stored: Stored<AnyRecord> | null,
): void {
  const isSeller = managesSelling(caller)
  const isOwn = !stored || isOwnRecord(caller, stored)
  const added = newPayeesIn(element, () =>
    isSeller || isOwn ? checkoutsOf(platform, caller.accountId) : [stored],
  )
  if (added.length > 0 && !isSeller) throw forSellers(MAY_NOT_NAME)
  tellOfNewAccounts(platform, caller.accountId, added)
}

/** Elements that lead people to a shop: by a button, a QR code, after a form, or directly. */
const LEADING_TO_SHOPS = ['cta', 'product_showcase', 'qr_code', 'lead_capture', 'web_overlay']

/**
 * Fields that begin with "_" hold the state of a running element. They contain no links to follow,
 * and guests may write them.
 */
const isRunning = (name: string): boolean => name.startsWith('_')

const linksIn = (value: unknown, name = ''): string[] => {
  if (Array.isArray(value)) return value.flatMap((entry) => linksIn(entry, name))
  if (isRecord(value))
    return Object.entries(value).flatMap(([key, inner]) =>
      isRunning(key) ? [] : linksIn(inner, lettersOf(key)),
    )
  return /(url|link)$/.test(name) && textOf(value).trim() ? [textOf(value).trim()] : []
}

/**
 * Co-hosts from outside the workspace may only show links that the host has prepared in this
 * element.
 */
function needKnownLinks(
  caller: RoomCaller,
  { id, type, ...content }: Pick<StageElement, 'id' | 'type' | 'config'>,
): void {
  if (isOfWorkspace(caller) || !LEADING_TO_SHOPS.includes(type.toLowerCase())) return
  const { live, room, state } = caller
  const stored = live.platform.records.of(ELEMENTS).find({ id, ownerId: room.ownerId })
  // Only elements of the same type count. Another type may be the guest's own, because pictures and
  // videos have addresses, too.
  const shown = Object.values(state.stages).flatMap(({ elements }) =>
    elements.filter((one) => one.id === id && one.type === type),
  )
  const known = new Set(linksIn([stored, normalizeStageElement(stored), ...shown]))
  if (linksIn(content).some((link) => !known.has(link))) throw new Denied('not_allowed', MAY_NOT_LINK)
}

/**
 * The same on a stage. An order goes to the owner of the checkout, so only people who manage sales
 * may show one from another account.
 */
export function needPayeesToShow(
  caller: RoomCaller,
  element: Pick<StageElement, 'id' | 'type' | 'config'>,
): void {
  needKnownLinks(caller, element)
  const { live, room, state } = caller
  const shared = () => sharedWith(live.platform, room.ownerId).flatMap(({ elements }) => elements)
  const checkouts = () => [
    ...checkoutsOf(live.platform, room.ownerId),
    ...shared().filter(({ type }) => type === 'checkout'),
  ]
  if (sellsInRoom(caller)) {
    const onStage = () => Object.values(state.stages).flatMap(({ elements }) => elements)
    const added = newPayeesIn(element, () => [...checkouts(), ...onStage()])
    tellOfNewAccounts(live.platform, room.ownerId, added)
    return
  }
  const isCheckout = element.type === 'checkout'
  const known = checkouts().filter(({ id }) => !isCheckout || id === element.id)
  const isFromHere = !isCheckout || known.length > 0
  if (!isFromHere || newPayeesIn(element, () => known).length > 0)
    throw new Denied('not_allowed', MAY_NOT_NAME)
}
