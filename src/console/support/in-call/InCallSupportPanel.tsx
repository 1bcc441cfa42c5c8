/*
 * Shows the support dialog inside a call and decides between the guest help and the ticket form.
 * All draft state lives in one InCallTicket, which the form edits and submits and the panel
 * watches. While the dialog is open, the panel polls for a sign-in; when it closes, the ticket's
 * close method decides whether the draft is kept or reset. A submit runs from the form through the
 * ticket, and then either closes the dialog or leaves the reason in the ticket's state.
 */
import { type FormEvent, useEffect, useState } from 'react'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { PlainButton } from '@/components/ui/PlainButton'
import { Spinner } from '@/components/ui/Spinner'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import type { User } from '@/lib/session/user'
import { toast } from '@/lib/toasts/toast'
import { SupportTicketFallbackNotice } from '../SupportTicketFallbackNotice'
import { focusFirstFault, TicketFields } from '../TicketFields'
import { GuestHelp } from './GuestHelp'
import { InCallTicket } from './InCallTicket'

/**
 * The stored token is polled while the panel is open, so a change shows up within about a quarter
 * of a second.
 */
const SIGN_IN_WATCH_MS = 250

interface InCallSupportPanelProps {
  isOpen: boolean
  onClose: () => void
  /**
   * When left out it becomes an empty string, which is then sent as the ticket's room_slug.
   */
  roomSlug?: string
  /**
   * A known user gets the ticket form even while no token is stored.
   */
  user?: User | null
}

/**
 * The outcome of the check isn't returned here: it arrives through the ticket's state, and this
 * notice disappears once a token is present and not marked expired.
 */
function SignInNotice({ ticket }: { ticket: InCallTicket }) {
  const t = useTranslation()
  const isChecking = useLive(ticket.state, (state) => state.isChecking)
  return (
    <Alert severity="warning">
      {t(
        'Support tickets require an active sign-in in this call. We will not open a login page that could interrupt your room.',
      )}{' '}
      <PlainButton
        type="button"
        className="focus-ring font-medium underline disabled:opacity-60"
        disabled={isChecking}
        onClick={() => void ticket.recheckSupportSignIn()}
      >
        {isChecking ? t('Checking sign-in…') : t('Check my sign-in')}
      </PlainButton>
    </Alert>
  )
}

function InCallForm({
  ticket,
  roomSlug,
  onCancel,
  onSent,
}: {
  ticket: InCallTicket
  roomSlug: string
  onCancel: () => void
  onSent: () => void
}) {
  const t = useTranslation()
  const { form, errors, message, showsFallback, isSubmitting, hasToken, isExpired } = useLive(ticket.state)
  // A token can be present and still have been refused by the server, so both conditions are
  // needed.
  const maySubmit = hasToken && !isExpired

  async function submitInCallSupportTicket(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    // Read before the await, because currentTarget is cleared once the event has been dispatched.
    const fields = event.currentTarget
    const created = await ticket.submit(roomSlug)
    // The errors are read afresh from the ticket, since those from this render predate the submit.
    // After a failure that isn't about fields they are empty, and the focus stays where it is.
    if (!created) return focusFirstFault(fields, ticket.state.get().errors)
    // The ticket exists even when there is a warning, so the warning only replaces the description
    // of the success message.
    toast.success(t('Support ticket submitted'), {
      description: created._syncWarning
        ? t(created._syncWarning)
        : t('Our support team has your in-call context and will follow up by email.'),
    })
    onSent()
  }

  return (
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={(event) => void submitInCallSupportTicket(event)}
    >
      <TicketFields
        {...{ form, errors }}
        attachments={ticket.attachments}
        disabled={isSubmitting}
        onChange={(field, value) => ticket.change(field, value)}
      />
      {!maySubmit && <SignInNotice ticket={ticket} />}
      {showsFallback && <SupportTicketFallbackNotice {...form} />}
      {message && <Alert>{translateErrorMessage(t, message)}</Alert>}
      <DialogFooter>
        <Button type="button" variant="outline" onClick={onCancel}>
          {t('Cancel')}
        </Button>
        <Button type="submit" disabled={isSubmitting || !maySubmit}>
          {isSubmitting && <Spinner />}
          {isSubmitting ? t('Submitting…') : t('Submit ticket')}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** Help without leaving the room. It never opens a sign-in page: that would end the call. */
export function InCallSupportPanel({ isOpen, onClose, roomSlug = '', user }: InCallSupportPanelProps) {
  const t = useTranslation()
  // Kept here rather than inside the dialog content, so an unconfirmed draft is still there when
  // the dialog is opened again.
  const [ticket] = useState(() => new InCallTicket())
  // An expired sign-in doesn't count as a guest. With no token but isExpired set, the form and its
  // draft stay visible instead of giving way to the guest help.
  const isGuest = useLive(ticket.state, ({ hasToken, isExpired }) => !hasToken && !isExpired) && !user
  // Only a description counts as work to lose. A draft being submitted or still unconfirmed is
  // left out, because closing the panel keeps it.
  const isUnsent = useLive(
    ticket.state,
    ({ form, isSubmitting, isUnconfirmed }) =>
      form.description.trim() !== '' && !isSubmitting && !isUnconfirmed,
  )
  const leave = useUnsavedWork(isUnsent)
  // Cancel and the dialog's own close go through the unsaved-work guard. A sent ticket and the
  // guest help call onClose directly.
  const cancel = () => void leave(onClose)
  useEffect(() => {
    if (!isOpen) return
    // Checks once at once, so the first view doesn't wait for the interval.
    ticket.watchSignIn()
    const watch = setInterval(() => ticket.watchSignIn(), SIGN_IN_WATCH_MS)
    // Runs when the panel closes and also when it unmounts while open, so a running request is
    // aborted in both cases.
    return () => {
      clearInterval(watch)
      ticket.close()
    }
  }, [ticket, isOpen])
  return (
    <TitledDialog
      isOpen={isOpen}
      title={t('Get in-call support')}
      description={
        isGuest
          ? t('You joined as a guest, so here is the fastest way to get help without leaving the room.')
          : t('Stay in your session while we attach your current room to this request.')
      }
      onClose={cancel}
      overlayClassName={LAYER_CLASSES.studioDialogOverlay}
      className={cn(LAYER_CLASSES.studioDialog, 'sm:max-h-[min(42rem,90dvh)]')}
    >
      {isGuest ? (
        <GuestHelp roomReference={roomSlug} onClose={onClose} />
      ) : (
        <InCallForm {...{ ticket, roomSlug }} onCancel={cancel} onSent={onClose} />
      )}
    </TitledDialog>
  )
}
