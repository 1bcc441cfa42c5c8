/*
 * Shows a card with the first waiting guests, from which the host can admit one or open the full
 * list. The card holds the state of the running admission and of the last failure, and passes the
 * admitted guest's id down to its rows. A row only reports clicks: `onAdmit` goes through the
 * card's `admit`, which awaits the caller's promise, while `onReview` goes straight to the caller.
 * Without guests the card is not mounted at all.
 */
import { useState } from 'react'
import type { WaitingGuest } from '@protocol/room/waitingRoom'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import type { HostCommandResult } from '@/entry/waiting-room/host/HostCommandResult'
import { WAITING_GUEST_PROMPT_LIMIT } from '@/entry/waiting-room/host/waitingList'
import { text, useTranslation } from '@/lib/language/translate'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { AppointmentTime } from './AppointmentTime'

interface PromptedGuest extends WaitingGuest {
  /** How often the guest has written. */
  messageCount: number
}

interface WaitingGuestPromptProps {
  guests: readonly PromptedGuest[]
  /**
   * May resolve with `ok: false` or reject; the card shows both as a failure.
   */
  onAdmit: (id: string) => Promise<HostCommandResult>
  /** Opens the whole list; for a message, at that guest's thread. */
  onReview: (threadId?: string) => void
}

interface PromptRowProps extends Pick<WaitingGuestPromptProps, 'onReview'> {
  guest: PromptedGuest
  index: number
  /**
   * The guest being admitted, who need not be the one in this row; null when no admission runs.
   */
  admittingId: string | null
  onAdmit: () => void
}

function PromptRow({
  guest: { odId, odName, admissionStatus, appointmentAt, messageCount },
  index,
  admittingId,
  onAdmit,
  onReview,
}: PromptRowProps) {
  const t = useTranslation()
  // Rows move up when a guest ahead of them leaves. Admit is off just after such a move, so that a
  // click meant for one guest does not admit the next.
  const hasJustMoved = useHasJustMoved(index)
  const isJoining = admissionStatus === 'joining'
  const name = { name: odName || t('A guest') }
  const labels = odName
    ? {
        read: t('Read message from {name}', name),
        review: t('Review {name} joining', name),
        admit: t('Admit {name} into the call', name),
      }
    : {
        read: t('Read message from the guest'),
        review: t('Review the guest joining'),
        admit: t('Admit the guest into the call'),
      }
  // Somebody already admitted gets a review button in place of Admit. Its handler calls `onReview`
  // without an argument, since passing it directly would hand over the click event as the thread
  // id.
  return (
    <li className="flex items-center gap-2">
      <span
        aria-hidden
        className="mr-1 size-2 shrink-0 rounded-full bg-success motion-safe:animate-breathe"
      />
      <p className="line-clamp-3 min-w-0 grow text-sm wrap-anywhere">
        {isJoining
          ? t('{name} is admitted · waiting for them to join', name)
          : t('{name} is waiting to join', name)}
        <AppointmentTime appointmentAt={appointmentAt} />
      </p>
      {messageCount > 0 && (
        <Button variant="ghost" size="sm" aria-label={labels.read} onClick={() => onReview(odId)}>
          {t('Message ({count})', { count: messageCount })}
        </Button>
      )}
      {isJoining ? (
        <Button
          variant="outline"
          size="sm"
          aria-label={labels.review}
          disabled={admittingId !== null}
          onClick={() => onReview()}
        >
          {t('Review{#action}')}
        </Button>
      ) : (
        <Button
          size="sm"
          aria-label={labels.admit}
          aria-busy={admittingId === odId}
          disabled={admittingId !== null || hasJustMoved}
          onClick={onAdmit}
        >
          {admittingId === odId && <Spinner />}
          {admittingId === odId ? t('Admitting') : t('Admit')}
        </Button>
      )}
    </li>
  )
}

function PromptCard({ guests, onAdmit, onReview }: WaitingGuestPromptProps) {
  const t = useTranslation()
  // One id for the whole card: while it is set, Admit and Review are disabled in every row, but
  // only the row with this id shows the spinner. Reading messages stays possible.
  const [admittingId, setAdmittingId] = useState<string | null>(null)
  const [failure, setFailure] = useState<HostCommandResult | null>(null)
  const admit = async (id: string) => {
    setAdmittingId(id)
    // An earlier error goes away as soon as a new attempt starts.
    setFailure(null)
    // A rejection becomes an ordinary failed result, so the lines below still run. Otherwise
    // `admittingId` would stay set and the buttons disabled. An empty message, as for a thrown
    // value that is no `Error`, leads to the general text in the alert.
    const result = await onAdmit(id).catch((error: unknown) => ({
      ok: false,
      message: error instanceof Error ? error.message : '',
    }))
    // Only an explicit `false` counts as failure.
    if (result.ok === false) setFailure(result)
    setAdmittingId(null)
  }
  // Zero or negative when all guests fit, which hides the line. With a limit of 3, five guests
  // would give 2 and one guest -2.
  const moreCount = guests.length - WAITING_GUEST_PROMPT_LIMIT
  return (
    <section
      aria-label={t('Waiting guests')}
      className="pointer-events-auto grid w-full max-w-md grid-cols-1 gap-2 rounded-xl border bg-popover py-2 pr-2 pl-4 shadow-float motion-safe:animate-rise"
    >
      <ul aria-live="polite" className="grid grid-cols-1 gap-2">
        {guests.slice(0, WAITING_GUEST_PROMPT_LIMIT).map((guest, index) => (
          <PromptRow
            key={guest.odId}
            guest={guest}
            index={index}
            admittingId={admittingId}
            onAdmit={() => void admit(guest.odId)}
            onReview={onReview}
          />
        ))}
      </ul>
      {moreCount > 0 && (
        <p className="pl-5 text-xs text-muted-foreground">
          {t('+{count} more waiting', { count: moreCount })}
        </p>
      )}
      {failure && (
        <p role="alert" className="pl-5 text-xs text-destructive">
          {t(failure.message || text('Could not let them in. Try again.'), failure.messageVars)}
        </p>
      )}
    </section>
  )
}

/** The first waiting guests, over the stage. The last guest takes the card and its error along. */
export const WaitingGuestPrompt = (props: WaitingGuestPromptProps) =>
  props.guests.length > 0 ? <PromptCard {...props} /> : null
