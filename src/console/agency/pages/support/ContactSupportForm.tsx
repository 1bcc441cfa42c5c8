/*
 * Collects a support ticket with optional attachments and sends it. useNewTicket holds the fields,
 * the uploads and the outcome, and the component only draws them and passes edits back. Files are
 * uploaded apart from the ticket, so sending waits until the uploads are done and then refers to
 * their results. After success the answer goes into the shared cache and the form is emptied,
 * while after a failure the entries stay for another try.
 */
import { Send } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import type { AgencySupport } from '@protocol/partners/agency'
import { TICKET_LENGTHS } from '@protocol/support'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { Field } from '@/components/ui/Field'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import {
  SupportAttachmentsUploader,
  useSupportAttachments,
} from '@/console/support/attachments/SupportAttachmentsUploader'
import { EMPTY_TICKET, type TicketForm } from '@/console/support/ticketForm'
import { AGENCY_TICKET_CATEGORIES } from '@/lib/agency/agencyTickets'
import { isRetryableUploadError } from '@/lib/api/integrations/uploads'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useAgencyCache } from '../../agencyQueries'
import { AgencyButton, SuccessLine } from '../../shell/pageParts'

function useNewTicket() {
  const t = useTranslation()
  const cache = useAgencyCache()
  const attachments = useSupportAttachments()
  // Follows the attachment entries, so that canSend changes when an upload finishes without any
  // edit to the form.
  const areUploaded = useLive(attachments.entries, () => attachments.areAllUploaded())
  const [form, setForm] = useState(EMPTY_TICKET)
  // Only a description counts as work worth a warning. A chosen category or a subject alone does
  // not.
  useUnsavedWork(form.description.trim() !== '')
  const [status, setStatus] = useState('')
  // The answer is typed as the whole AgencySupport, not as a single ticket, which is why it can be
  // stored under 'support' as it is.
  const sendOnce = useSendOnce<object, AgencySupport>('agency-ticket', agencyApi.createSupportTicket, () =>
    cache.refresh('support'),
  )
  const send = useAction(
    async () => {
      // Read at the moment of sending, so the request carries the uploads as they stand then.
      const files = attachments.uploaded()
      setStatus('')
      try {
        // The attachments key is left out when there are no files. Storing the answer updates the
        // ticket lists that query 'support' without another request.
        cache.set('support', await sendOnce({ ...form, ...(files.length > 0 && { attachments: files }) }))
      } catch (error) {
        // For an upload error that can be retried the attachments are kept, so that the next try
        // can use them again.
        if (isRetryableUploadError(error)) attachments.preserveAttachments()
        // Thrown on so that useAction can show it. It also skips the steps below, which would
        // empty the form.
        throw error
      }
      // Not awaited: the ticket exists by now, and a slow activity log should not hold up the
      // confirmation.
      void cache.refresh('activity-log')
      // Comes only after the server has accepted the ticket. Any earlier, a failed send would find
      // its files already claimed.
      attachments.claimAttachments()
      setForm(EMPTY_TICKET)
      setStatus(t('Support ticket submitted.'))
    },
    { showsErrorInPlace: true, failed: t('Unable to submit support ticket.') },
  )
  // Lengths are taken after trimming, so a description made only of blanks counts as 0 and cannot
  // be sent.
  const isFilled =
    Boolean(form.category && form.subject.trim()) &&
    form.description.trim().length >= TICKET_LENGTHS.description.min
  // Any edit clears the confirmation, which belongs to the ticket before. The changes are laid
  // over the form of the current render, so fields to be changed together belong in one call.
  function edit(changes: Partial<TicketForm>) {
    setForm({ ...form, ...changes })
    setStatus('')
  }
  // Includes isBusy, so a second submit does nothing while the first is under way.
  return { form, edit, attachments, status, send, canSend: isFilled && areUploaded && !send.isBusy }
}

/** Opens a ticket with the platform's support. A retry makes no second one. */
export function ContactSupportForm() {
  const t = useTranslation()
  const { form, edit, attachments, status, send, canSend } = useNewTicket()
  // preventDefault keeps the browser from loading a new page. canSend is asked here too, so the
  // rule does not rest on the disabled button alone.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (canSend) void send.run()
  }
  // noValidate turns the browser's own checks off, which leaves canSend to decide. While sending,
  // the fields are locked, because success empties the form and would take along anything typed in
  // the meantime.
  return (
    <form noValidate className="flex flex-col gap-4 rounded-lg" onSubmit={submit}>
      <ChoiceField
        label={t('Category')}
        aria-required
        placeholder={t('Select category')}
        disabled={send.isBusy}
        value={form.category}
        choices={Object.entries(AGENCY_TICKET_CATEGORIES).map(([value, label]) => [value, t(label)])}
        onChange={(category) => edit({ category })}
      />
      <TextField
        required
        label={t('Subject')}
        help={`${form.subject.trim().length}/${TICKET_LENGTHS.subject.max}`}
        placeholder={t('Brief description of your issue')}
        maxLength={TICKET_LENGTHS.subject.max}
        readOnly={send.isBusy}
        value={form.subject}
        onChange={(subject) => edit({ subject })}
      />
      <TextAreaField
        label={t('Description')}
        help={t('{descriptionLength} chars - min 20', { descriptionLength: form.description.trim().length })}
        required
        rows={5}
        placeholder={t('Please provide details about your issue or question...')}
        maxLength={TICKET_LENGTHS.description.max}
        readOnly={send.isBusy}
        value={form.description}
        onChange={(value) => edit({ description: value })}
      />
      <Field label={t('Attachments')}>
        {({ id }) => <SupportAttachmentsUploader id={id} attachments={attachments} disabled={send.isBusy} />}
      </Field>
      <SuccessLine>{status}</SuccessLine>
      {send.error && <Alert>{send.error}</Alert>}
      <AgencyButton type="submit" variant="default" icon={Send} className="self-start" disabled={!canSend}>
        {send.isBusy ? t('Submitting...') : t('Submit Ticket')}
      </AgencyButton>
    </form>
  )
}
