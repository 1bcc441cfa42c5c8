/*
 * Collects a new support ticket and sends it. A submit first checks the uploads, then the fields,
 * and only then runs the send action, which trims the form, adds the uploaded files and creates
 * the ticket under a retry key. Success clears the form and hands the ticket to the parent before
 * announcing it. On failure the form stays filled; a 503 shows the fallback notice, and other
 * errors go on to the action's own error handling.
 */
import { type FormEvent, useState } from 'react'
import type { SupportTicket } from '@protocol/support'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { Card, CardContent, CardDescription, CardHeader, CardTitle } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { statusOf } from '@/lib/api/ApiError'
import { isRetryableUploadError } from '@/lib/api/integrations/uploads'
import { translate, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { useSupportAttachments } from '../attachments/SupportAttachmentsUploader'
import { type CreatedTicket, createSupportTicket, type TicketDraft } from '../supportApi'
import { SupportTicketFallbackNotice } from '../SupportTicketFallbackNotice'
import { focusFirstFault, TicketFields } from '../TicketFields'
import {
  EMPTY_TICKET,
  type TicketErrors,
  type TicketForm,
  trimTicketForm,
  validateTicketFields,
} from '../ticketForm'
import { ticketNumberOf } from './SupportTicketRow'

/**
 * With a warning the ticket is saved but has not reached the help desk, so the platform's own
 * reference is named and a second toast tells of the delay.
 */
function announce(ticket: CreatedTicket) {
  if (!ticket._syncWarning)
    return void toast.success(translate('Ticket {id} submitted!', { id: ticketNumberOf(ticket) }))
  toast.success(translate('Ticket {id} saved!', { id: ticket.reference }))
  toast.warning(translate(ticket._syncWarning))
}

/** The form that opens a ticket. After a failure it keeps all that was entered, and a retry makes no second ticket. */
export function NewTicketCard({ onCreated }: { onCreated: (ticket: SupportTicket) => void }) {
  const t = useTranslation()
  const attachments = useSupportAttachments()
  // The hook supplies the key as a header, but createSupportTicket builds its headers itself, so
  // the key is passed on as an option.
  const createOnce = useSendOnce(
    'support',
    (fields: TicketDraft, headers) =>
      createSupportTicket(fields, { idempotencyKey: headers['Idempotency-Key'] }),
    () => {},
  )
  const [form, setForm] = useState(EMPTY_TICKET)
  // Only the description counts as unsaved work; spaces, a subject or a category alone do not.
  useUnsavedWork(form.description.trim() !== '')
  const [errors, setErrors] = useState<TicketErrors & { attachments?: string }>({})
  const [showsFallback, setShowsFallback] = useState(false)

  const send = useAction(
    async () => {
      // Trimmed for sending only. The state keeps the text as typed, which is what the person sees
      // again after a failure.
      const fields = { ...trimTicketForm(form), attachments: attachments.uploaded() }
      // Takes away the notice of an earlier attempt before the new one has an outcome.
      setShowsFallback(false)
      try {
        // The lines after this run only if the ticket went through; a throw skips them and so
        // leaves form and files in place.
        const ticket = await createOnce(fields)
        attachments.claimAttachments()
        setForm(EMPTY_TICKET)
        // The answer may hold no ticket. The form is cleared all the same, but there is nothing to
        // list or to name.
        if (!ticket) return
        onCreated(ticket)
        announce(ticket)
      } catch (error) {
        // Stands before the 503 check, so it takes effect whether the error is handled here or
        // thrown on.
        if (isRetryableUploadError(error)) attachments.preserveAttachments()
        // Only a 503 ends here, with the notice in place of the general failure message.
        if (statusOf(error) !== 503) throw error
        setShowsFallback(true)
      }
    },
    { failed: t('Unable to submit support ticket.') },
  )

  function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    // Comes first and replaces all errors, so faults in the fields are not shown until the uploads
    // are settled.
    if (!attachments.areAllUploaded()) {
      return setErrors({
        attachments: t(
          'Please wait for uploads to finish and remove any failed attachments before submitting.',
        ),
      })
    }
    const faults = validateTicketFields(form)
    setErrors(faults)
    // Counts keys, not sentences. This works because faults comes fresh from the validator; the
    // errors state may hold keys set to undefined by change.
    if (Object.keys(faults).length > 0) focusFirstFault(event.currentTarget, faults)
    else void send.run()
  }

  function change(field: keyof TicketForm, value: string) {
    setForm({ ...form, [field]: value })
    // Clears the message of the edited field alone. A message about attachments stays until the
    // next submit.
    setErrors({ ...errors, [field]: undefined })
  }

  return (
    <Card>
      <CardHeader>
        <CardTitle>{t('Open a ticket')}</CardTitle>
        <CardDescription>{t('Tell us what you need. We answer by email.')}</CardDescription>
      </CardHeader>
      <CardContent>
        <form noValidate className="flex flex-col gap-4 rounded-lg" onSubmit={submit}>
          <TicketFields {...{ form, errors, attachments }} disabled={send.isBusy} onChange={change} />
          {showsFallback && <SupportTicketFallbackNotice {...form} />}
          <Button type="submit" className="sm:self-end" disabled={send.isBusy}>
            {send.isBusy && <Spinner />}
            {send.isBusy ? t('Submitting…') : t('Submit ticket')}
          </Button>
        </form>
      </CardContent>
    </Card>
  )
}
