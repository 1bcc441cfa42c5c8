/*
 * Lets waiting guests in or turns them away, one at a time or all together. A single guest is
 * found by approved id, or else by spoken name among those still pending, and a name that may fit
 * several people is refused instead of guessed. The looks pin entry ids before anything is
 * decided. Admitting everyone takes a different path once ids were approved: just those are sent,
 * and the reply is built from the count that the studio returns.
 */
import { textOf } from '@protocol/fields'
import { isAlsoCalled, matchOxaName } from '@protocol/oxa/spokenNames'
import type { OxaActionResult } from '@protocol/oxa/tools'
import {
  getWaitingEntryId,
  isWaitingGuestPending,
  type WaitingRoomEntry,
} from '@/entry/waiting-room/host/waitingList'
import { text } from '@/lib/language/text'
import {
  approvedTargets,
  oxaActionFailed as failed,
  oxaActionFailedLine as failedLine,
  oxaActionOk as ok,
  oxaActionOkLine as okLine,
  type OxaHandler,
  type OxaHandlers,
  pinOxaTarget,
  settleOxaOutcome as settle,
} from '../outcomes'
import type { StudioCapabilities } from '../StudioCapabilities'

const NOBODY_WAITS = text('Nobody is in the waiting room.')
const NOT_WAITING = text("They aren't waiting anymore, so I left it.")
const SEVERAL_CALLED = text(
  'More than one person here may be called {name}. Please choose under “Attendees”.',
)
const LET_IN = text('Let {name} in.')
const LET_THE_ONE_IN = text('Let the one waiting guest in.')

/**
 * An entry with no name is called "Guest", in matching as well as in replies.
 */
const waitingGuestName = ({ odName }: WaitingRoomEntry) => odName || 'Guest'
const pendingOf = ({ waiting }: StudioCapabilities) => waiting.filter(isWaitingGuestPending)
const withId = (guests: readonly WaitingRoomEntry[], id: string | undefined) =>
  guests.find((guest) => getWaitingEntryId(guest) === id)

/**
 * A `failure` is returned along with the guest even when the match succeeds, so callers must test
 * `guest` first.
 */
function findGuest(pending: readonly WaitingRoomEntry[], spoken: string) {
  // Guests choose their names: a stranger called "Gus" must not come in for Gus Grey.
  const namesakes = pending.filter((guest) => isAlsoCalled(waitingGuestName(guest), spoken))
  // Must come before the match, which could settle on the closer name: with `Ben` and `Ben, Acme`
  // waiting, "ben" could mean either, so nobody is picked.
  if (namesakes.length > 1) return { failure: failedLine(SEVERAL_CALLED, { name: spoken }) }
  const { item, error } = matchOxaName(pending, spoken, waitingGuestName)
  const names = pending.map(waitingGuestName).join(', ')
  return { guest: item, failure: failed(error ?? `Nobody called "${spoken}" is waiting. Waiting: ${names}.`) }
}

const decideOnGuest =
  (decision: 'admit' | 'deny', line: string): OxaHandler =>
  ({ studio }, args) => {
    const pending = pendingOf(studio)
    const targets = approvedTargets(args)
    // An approved decision skips this, so that an emptied waiting room is answered with "They
    // aren't waiting anymore" and not as a success.
    if (!targets && pending.length === 0) return ok(NOBODY_WAITS)
    const { guest, failure } = targets
      ? { guest: withId(pending, targets[0]), failure: failed(NOT_WAITING) }
      : findGuest(pending, textOf(args.person))
    if (!guest) return failure
    const vars = { name: waitingGuestName(guest) }
    return settle(studio[decision](getWaitingEntryId(guest)), { text: line, vars })
  }

/**
 * Blames the shortfall on guests who left just when the numbers agree. With 5 approved and 3 let
 * in, 2 are missing: `notWaiting` of 2 explains them, while 1 or undefined leads to the advice to
 * check the waiting room.
 */
function describeShortfall(missing: number, notWaiting: number | undefined): string {
  if (notWaiting !== missing)
    return text(
      "{count} of {total} on your list got in. I couldn't confirm the rest, so check the waiting room.",
    )
  return missing === 1
    ? text('{count} of {total} on your list got in. One guest was no longer waiting.')
    : text('{count} of {total} on your list got in. The other guests were no longer waiting.')
}

/** Lets in exactly those whom the host saw: whoever came since stays outside. */
async function admitApproved(studio: StudioCapabilities, ids: readonly string[]): Promise<OxaActionResult> {
  const total = ids.length
  // Looked up before the guests are admitted, since the entry may be gone from the list afterwards
  // and the reply wants the name.
  const first = withId(studio.waiting, ids[0])
  // A rejected call becomes null, which ends as a count of 0 and the reply that nothing could be
  // confirmed.
  const reply = await studio.admitAll(ids).catch(() => null)
  if (reply?.code === 'no_guests_waiting')
    return failed(
      text(
        "Nobody on your list is still waiting, so I didn't let anyone in. They may have left or already been let in.",
      ),
    )
  if (reply?.code === 'several_patients' && reply.message) return failed(reply.message)
  // A missing or fractional count becomes 0, and a count above the number of approved ids is
  // lowered to it, so the reply can't claim more guests than were approved.
  const count = Number.isInteger(reply?.count) ? Math.min(reply?.count ?? 0, total) : 0
  if (count <= 0) return failed(text("I couldn't confirm anyone got in. Check the waiting room."))
  // Some got in, so this is a success, marked `partial` to set it apart from a full one.
  if (count < total)
    return okLine(describeShortfall(total - count, reply?.notWaiting), { count, total }, { partial: true })
  if (total > 1) return okLine(text('Let all {count} guests in.'), { count })
  // One id was approved and let in. The general line is used when that guest was already off the
  // list at the lookup above.
  return first ? okLine(LET_IN, { name: waitingGuestName(first) }) : ok(LET_THE_ONE_IN)
}

/** Letting waiting guests in, and turning them away. */
export const WAITING_ACTIONS: OxaHandlers = {
  admit: decideOnGuest('admit', LET_IN),
  deny_entry: decideOnGuest('deny', text('Turned {name} away.')),

  admit_everyone({ studio }, args) {
    const targets = approvedTargets(args)
    if (targets) return admitApproved(studio, targets)
    const count = pendingOf(studio).length
    if (count === 0) return ok(NOBODY_WAITS)
    const letAllIn = { text: text('Let all {count} waiting guests in.'), vars: { count } }
    // Without approved ids `admitAll` gets no list, so the count in the reply is the number
    // pending just before the call.
    return settle(studio.admitAll(), count === 1 ? LET_THE_ONE_IN : letAllIn)
  },
}

const lookForGuest: OxaHandler = ({ studio }, { person }) => {
  const pending = pendingOf(studio)
  if (pending.length === 0) return failed(NOBODY_WAITS)
  const { guest, failure } = findGuest(pending, textOf(person))
  return guest ? pinOxaTarget({ person: waitingGuestName(guest) }, getWaitingEntryId(guest)) : failure
}

export const WAITING_LOOKS: OxaHandlers = {
  admit: lookForGuest,
  deny_entry: lookForGuest,

  admit_everyone({ studio }) {
    const pending = pendingOf(studio)
    if (pending.length === 0) return failed(NOBODY_WAITS)
    // `seen` and `targets` come from the same list in the same order, so each name stands at the
    // position of its id. Those ids are what `admit_everyone` later passes to `admitApproved`.
    return ok('', { seen: pending.map(waitingGuestName), targets: pending.map(getWaitingEntryId) })
  },
}
