/*
 * Tracks, for each waiting guest, the decision under way, the reply draft and the latest error,
 * and passes the host's choices on to the waiting room. One live record holds it all, and methods
 * read it afresh after an await because it may have changed meanwhile. A decision is marked in the
 * record before its call and cleared once the call returns, and that mark turns away repeated
 * clicks. Failures come back as translated text, shown with the guest or in a toast.
 */
import type { HostCommandResult } from '@/entry/waiting-room/host/HostCommandResult'
import { getWaitingEntryId, isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import type { WaitingRoomHost } from '@/entry/waiting-room/host/WaitingRoomHost'
import { text, translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'

type Decision = 'admit' | 'deny'

/** What the host is doing about one guest. */
export interface GuestDealings {
  decision: Decision | null
  draft: string
  /** How many of the guest's messages the host has seen. */
  readCount: number
  /** Translated. */
  error: string
}

/**
 * Stands in for guests without an entry; change() copies it, so this shared object itself stays as
 * it is.
 */
export const NO_DEALINGS: GuestDealings = { decision: null, draft: '', readCount: 0, error: '' }

export type WaitingRoomActions = Pick<
  WaitingRoomHost,
  | 'store'
  | 'admitParticipant'
  | 'admitAll'
  | 'denyParticipant'
  | 'denyAll'
  | 'sendMessage'
  | 'triggerAutoAdmitRegistered'
>

const FAILURES = {
  admit: text('Could not let them in. Try again.'),
  deny: text("That didn't go through. Try again."),
}

function describeUnsent({ uncertain, code, message, messageVars }: HostCommandResult, name: string): string {
  // Checked before the code: the message may have arrived after all, so the text must not claim
  // that it failed.
  if (uncertain)
    return translate(
      "Couldn't confirm your message reached {name}. It's back in the box if you want to send it again.",
      { name },
    )
  if (code === 'not_in_time')
    return translate("Your message didn't reach {name} in time. It's back in the box: send it again.", {
      name,
    })
  return message ? translate(message, messageVars) : translate("That message didn't send. Press send again.")
}

/** The host's decisions about waiting guests and the talks with them; drafts outlast a change of tab. */
export class WaitingGuests {
  readonly waitingRoom: WaitingRoomActions
  readonly state = createLiveRecord<{
    guests: Readonly<Record<string, GuestDealings>>
    /** The decision on everybody that is on its way. */
    bulk: Decision | null
    openThreadId: string | null
  }>({ guests: {}, bulk: null, openThreadId: null })

  constructor(waitingRoom: WaitingRoomActions) {
    this.waitingRoom = waitingRoom
  }

  /**
   * Merges into one guest's entry and builds new objects on the way. For a guest without an entry,
   * { draft: 'Hi' } gives decision null, draft 'Hi', readCount 0 and an empty error.
   */
  change(id: string, changes: Partial<GuestDealings>): void {
    this.state.patch({
      guests: { ...this.state.get().guests, [id]: { ...this.#dealingsOf(id), ...changes } },
    })
  }

  async decide(id: string, decision: Decision): Promise<void> {
    // No await stands between this check and the mark below, so a second click already finds the
    // mark.
    if (this.state.get().bulk || this.#dealingsOf(id).decision) return
    this.change(id, { decision, error: '' })
    const { admitParticipant, denyParticipant } = this.waitingRoom
    const { ok, message, messageVars } = await (decision === 'admit'
      ? admitParticipant(id)
      : denyParticipant(id))
    const error = ok === false ? translate(message ?? FAILURES[decision], messageVars) : ''
    // A guest who has gone has no row to show the sentence in.
    const isListed = this.#findGuest(id) !== undefined
    if (error && !isListed) toast.info(error)
    this.change(id, { decision: null, error: isListed ? error : '' })
  }

  async decideAll(decision: Decision): Promise<void> {
    if (this.state.get().bulk) return
    this.state.patch({ bulk: decision })
    const { admitAll, denyAll, store } = this.waitingRoom
    // Taken before the call: only guests pending at the click are admitted by id, not those who
    // arrive while it runs. Denying passes no ids.
    const shownIds = store.get().waitingParticipants.filter(isWaitingGuestPending).map(getWaitingEntryId)
    const { ok, message, messageVars } = await (decision === 'admit' ? admitAll(shownIds) : denyAll())
    this.state.patch({ bulk: null })
    if (ok === false) toast.error(translate(message ?? FAILURES[decision], messageVars))
  }

  /** Sends the draft. Unless the room confirms it, it comes back into the box. */
  async send(id: string): Promise<void> {
    const { draft } = this.#dealingsOf(id)
    if (!draft.trim()) return
    // Emptied before the call, so the host can go on typing; the constant above still holds the
    // text.
    this.change(id, { draft: '', error: '' })
    const result = await this.waitingRoom.sendMessage(id, draft)
    if (result.ok !== false) return
    const name = this.#findGuest(id)?.odName || translate('Guest')
    // Text typed during the call wins. After 'Hello' fails, an empty box gets 'Hello' back, but a
    // box that now says 'Wait' keeps 'Wait'.
    this.change(id, { draft: this.#dealingsOf(id).draft || draft, error: describeUnsent(result, name) })
  }

  #dealingsOf(id: string): GuestDealings {
    return this.state.get().guests[id] ?? NO_DEALINGS
  }

  #findGuest(id: string) {
    return this.waitingRoom.store.get().waitingParticipants.find((guest) => getWaitingEntryId(guest) === id)
  }
}
