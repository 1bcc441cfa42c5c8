/*
 * Watches the waiting room's store and turns new arrivals into toasts with an admit button.
 * `takeArrivals` decides whether a wave is worth a toast, `announce` shows it, and the button runs
 * `admitArrivals` and reports the outcome. The map `open` ties each toast to its guests, so that
 * toasts can go once their guests are settled, the list comes to the front or the signal aborts.
 */
import type { WaitingRoomArrival } from '@/entry/waiting-room/host/Arrivals'
import { hasAlreadyLeft, type HostCommandResult } from '@/entry/waiting-room/host/HostCommandResult'
import {
  getWaitingEntryId,
  isWaitingGuestPending,
  WAITING_GUEST_PROMPT_LIMIT,
} from '@/entry/waiting-room/host/waitingList'
import { translate } from '@/lib/language/translate'
import { showToast, type ShowToastOptions, type ToastHandle, toast } from '@/lib/toasts/toast'
import type { Studio } from '../../state/Studio'
import { watch } from '../../state/watch'
import { admitArrivals } from './admitArrivals'
import { GuestAdmitButton } from './GuestAdmitButton'

const SHOWN_MS = 12_000

/**
 * The title and description open the toast, and the other words wait for the outcome of a press.
 * Only the wording for a single guest uses a name.
 */
function wordsFor(guests: readonly WaitingRoomArrival[]) {
  const count = guests.length
  const name = guests[0]?.odName
  return count === 1
    ? {
        title: translate('Guest waiting'),
        description: translate('{name} is waiting to join.', { name }),
        admit: translate('Admit'),
        stillWaiting: translate('{name} is still waiting', { name }),
        failed: translate('Could not admit guest'),
        left: {
          title: translate('Guest already left'),
          description: translate('{name} left the waiting room before you admitted them.', { name }),
        },
      }
    : {
        title: translate('{count} guests waiting', { count }),
        description: translate('Admit all {count}, or open Attendees to choose individually.', { count }),
        admit: translate('Admit all'),
        stillWaiting: translate('Guests still waiting'),
        failed: translate('Could not admit guests'),
        left: {
          title: translate('Guests already left'),
          description: translate('Those guests left the waiting room before you admitted them.'),
        },
      }
}

const describeFailure = ({ message, messageVars }: HostCommandResult): ShowToastOptions => ({
  variant: 'destructive',
  description: message
    ? translate(message, messageVars)
    : translate('Something went wrong. Open Attendees to admit manually.'),
})

/**
 * An open list also makes `isInPrompt` false. Beside the stage, new guests then still raise a
 * toast, while on a phone `isListInFront` holds it back.
 */
const isListOpen = ({ panels }: Studio): boolean =>
  panels.get().isPanelOpen && panels.get().tab === 'participants'

/** Whether the prompt over the stage names this guest already, with a button of its own. */
const isInPrompt = (studio: Studio, { odId }: WaitingRoomArrival): boolean =>
  !isListOpen(studio) &&
  studio.entry.get().room.kind !== 'sales' &&
  studio.waitingRoom.store
    .get()
    .waitingParticipants.slice(0, WAITING_GUEST_PROMPT_LIMIT)
    .some((guest) => getWaitingEntryId(guest) === odId)

/**
 * Whether the list of waiting guests covers the page, as on a phone. A toast would only cover the
 * list.
 */
const isListInFront = (studio: Studio): boolean =>
  isListOpen(studio) && !document.querySelector('[data-studio-layout="desk"]')

/**
 * Shows a toast for new guests who aren't in the prompt over the stage. The host can let them in
 * from it.
 */
export function followArrivals(studio: Studio, signal: AbortSignal): void {
  const { store, admitParticipant, consumeWaitingRoomArrivals } = studio.waitingRoom
  /** The open toasts, each with its guests. */
  const open = new Map<ToastHandle, readonly string[]>()
  // Reads the store at each call, so a press counts who is waiting then, not who was when the
  // toast appeared.
  const isPending = (id: string) =>
    store
      .get()
      .waitingParticipants.some((guest) => getWaitingEntryId(guest) === id && isWaitingGuestPending(guest))

  const announce = (guests: readonly WaitingRoomArrival[]) => {
    const ids = guests.map(({ odId }) => odId)
    const { title, description, ...words } = wordsFor(guests)
    const admit = async () => {
      // Keeps the toast from running out while the request is under way.
      notice.update({ duration: Infinity })
      const result = await admitArrivals(ids, isPending, admitParticipant)
      const hasLeft = hasAlreadyLeft(result)
      if (result.ok !== false || hasLeft) notice.dismiss()
      if (hasLeft) toast(words.left)
      if (result.ok !== false || hasLeft) return
      // The toast may have been dismissed during the request. The failure then needs a new toast,
      // as there is none left to update.
      if (!open.has(notice)) showToast({ ...describeFailure(result), title: words.failed, duration: 8_000 })
      else
        notice.update({
          ...describeFailure(result),
          title: result.code === 'unconfirmed' ? title : words.stillWaiting,
        })
    }
    const action = <GuestAdmitButton label={words.admit} onAct={admit} />
    const notice = showToast({
      title,
      description,
      action,
      duration: SHOWN_MS,
      onDismiss: () => open.delete(notice),
    })
    open.set(notice, ids)
  }
  const takeArrivals = (arrivals: readonly WaitingRoomArrival[]) => {
    if (arrivals.length === 0) return
    // Arrivals are consumed before the checks below, so those that raise no toast are taken as
    // well.
    const guests = consumeWaitingRoomArrivals().filter(({ isHandoffClaimant }) => !isHandoffClaimant)
    // One guest outside the prompt is enough to announce the whole wave. If two arrive and one is
    // in the prompt, the toast still speaks of 2 guests. An empty wave is no news.
    const isNews = guests.some((guest) => !isInPrompt(studio, guest))
    if (!isNews || isListInFront(studio)) return
    // Patients must not be let into one visit together.
    const isVisit = studio.entry.get().room.kind === 'visit'
    for (const some of isVisit ? guests.map((guest) => [guest]) : [guests]) announce(some)
  }
  // A toast stays while at least one of its guests is pending. If one of two is admitted, it
  // remains for the other.
  const dismissSettled = () => open.forEach((ids, notice) => ids.some(isPending) || notice.dismiss())

  watch(store, ({ waitingRoomArrivals }) => waitingRoomArrivals, takeArrivals, signal)
  watch(store, ({ waitingParticipants }) => waitingParticipants, dismissSettled, signal)
  watch(
    studio.panels,
    () => isListInFront(studio),
    (isInFront) => isInFront && open.forEach((_, toast) => toast.remove()),
    signal,
  )
  // The toasts live outside the component tree, so they must be closed by hand when the signal
  // ends.
  signal.addEventListener('abort', () => open.forEach((_, toast) => toast.dismiss()))
}
