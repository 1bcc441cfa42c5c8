/*
 * Shows the dialog from which a meeting's link is copied and its recap is mailed. The fields keep
 * what the user typed and ticked, while `useMeetingShare` holds the token, the copying, the
 * sending and their progress. On submit the ticked parts are handed over as content, and parts
 * left out travel as empty values that the mail writer skips. What can be ticked at all is derived
 * from the session on each render.
 */
import { Check, Plus, Send } from 'lucide-react'
import { useState } from 'react'
import { type AnyRecord, textOf } from '@protocol/fields'
import { Form } from '@/components/forms/Form'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Spinner } from '@/components/ui/Spinner'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { CopyLinkButton, LinkField } from '../LinkField'
import { type MeetingSession, recapLinesOf, recapSummaryOf } from './recapMail'
import { type MeetingShareActions, useMeetingShare } from './useMeetingShare'

const MAX_QUICK_ADDS = 8
/**
 * The literal names here also form the keys of `Included`, so an option added to this list has to
 * be given a value in `available` before the code compiles.
 */
const OPTIONS = [
  ['recording', text('Recording')],
  ['transcript', text('Transcript')],
  ['summary', text('Summary')],
] as const

type Included = Record<(typeof OPTIONS)[number][0], boolean>

/**
 * Adds an address unless it is already there as a whole entry, ignoring case. With "a, B" typed,
 * adding "b" returns the text unchanged. Whole entries are compared, so an address that is merely
 * part of a longer one is still added.
 */
function addRecipient(typed: string, email: string): string {
  if (
    typed
      .toLowerCase()
      .split(/[\s,;]+/)
      .includes(email.toLowerCase())
  )
    return typed
  // Blank text is replaced by the address, which avoids a leading comma; otherwise "a" and "b"
  // become "a, b".
  return typed.trim() ? `${typed}, ${email}` : email
}

function QuickAdd({
  participants = [],
  onAdd,
}: {
  participants?: readonly AnyRecord[]
  onAdd: (email: string) => void
}) {
  const t = useTranslation()
  // Entries with neither name nor email are dropped before the cut, so they don't use up any of
  // the eight places.
  const people = participants
    .map(({ name, email }) => ({ name: textOf(name), email: textOf(email) }))
    .filter(({ name, email }) => name || email)
    .slice(0, MAX_QUICK_ADDS)
  // With no address among those shown there is nothing to add, so the whole group goes. If at
  // least one has an address, people with just a name stay visible, with their button disabled.
  if (!people.some(({ email }) => email)) return null
  return (
    <fieldset className="flex flex-wrap gap-2">
      <legend className="mb-2 text-xs text-muted-foreground">{t('Quick add participants')}</legend>
      {people.map(({ name, email }, index) => (
        <Button
          key={index}
          type="button"
          variant="outline"
          size="sm"
          className="rounded-full"
          disabled={!email}
          onClick={() => onAdd(email)}
        >
          <Plus aria-hidden className="size-3" />
          {name || email}
        </Button>
      ))}
    </fieldset>
  )
}

/**
 * Controlled from outside: a click reports just the option that changed, and the caller merges it.
 * Options that aren't available are disabled. The warning under the boxes appears as soon as the
 * transcript or the summary is ticked.
 */
function IncludeOptions({
  available,
  included,
  onChange,
}: {
  available: Included
  included: Included
  onChange: (change: Partial<Included>) => void
}) {
  const t = useTranslation()
  return (
    <fieldset className="flex flex-wrap gap-x-6">
      <legend className="mb-1 text-sm font-medium">{t('Include')}</legend>
      {OPTIONS.map(([option, label]) => (
        <label
          key={option}
          className="flex min-h-8 items-center gap-2 text-sm has-disabled:text-muted-foreground pointer-coarse:min-h-11"
        >
          <Checkbox
            disabled={!available[option]}
            checked={included[option]}
            onCheckedChange={(isOn) => onChange({ [option]: isOn === true })}
          />
          {t(label)}
        </label>
      ))}
      {(included.transcript || included.summary) && (
        <p className="w-full text-xs text-muted-foreground">
          {t(
            'Read the transcript and the summary first. They may also hold what hosts said before their guests came, or after they had left.',
          )}
        </p>
      )}
    </fieldset>
  )
}

function ShareFields({ session, ...actions }: MeetingShareActions & { session: MeetingSession }) {
  const t = useTranslation()
  const { link, isCopied, copying, form, isSent, send } = useMeetingShare(session, actions)
  const [recipients, setRecipients] = useState('')
  const [message, setMessage] = useState('')
  // Holds just the options the user has touched, so the others keep following what the session
  // offers.
  const [chosen, setChosen] = useState<Partial<Included>>({})
  const [summary, lines] = [recapSummaryOf(session.meetingSummary), recapLinesOf(session)]
  // The replay has to be flagged on the session, while the transcript and the summary count as
  // available when there is something in them to send.
  const available = {
    recording: session.hasReplay === true,
    transcript: lines.length > 0,
    summary: summary !== '',
  }
  // The user's choices override the defaults. If a transcript exists and nothing was touched,
  // `transcript` is true; after unticking, `chosen` is `{ transcript: false }` and wins.
  const included = { ...available, ...chosen }
  // Three steps for the button: draft, sending, sent. `isSent` takes precedence, and the button
  // works in 'draft' alone, so a second press can't send while a mail is under way or after it
  // went out.
  const unsent = form.isBusy ? 'sending' : 'draft'
  const mail = isSent ? 'sent' : unsent

  // Parts that aren't ticked become an empty text or list, and a message of spaces is trimmed to
  // nothing, so neither leaves a heading in the mail. `withRecording` decides whether sending
  // publishes the recording and adds its link.
  function submit() {
    send(recipients, {
      message: message.trim(),
      summary: included.summary ? summary : '',
      lines: included.transcript ? lines : [],
      withRecording: included.recording,
    })
  }

  // The link field also appears when there is a recording but no link yet; its placeholder then
  // says that copying makes one. With neither, a notice takes its place and the mail form below
  // stays usable.
  return (
    <Form form={form} className="gap-4" onSubmit={submit}>
      {link || session.recordingId ? (
        <Field
          label={t('Share Link')}
          help={t('Copying the link or emailing the recording lets anyone with the link watch it.')}
          error={copying.error}
          className="border-b pb-4"
        >
          {(field) => (
            <LinkField {...field} value={link ?? ''} placeholder={t('A link will be generated when copied')}>
              <CopyLinkButton isCopied={isCopied} onCopy={() => void copying.run()} />
            </LinkField>
          )}
        </Field>
      ) : (
        <Alert role="status" severity="info">
          {available.summary
            ? t('No recording is available for this meeting. You can still email a summary below.')
            : t('No recording is available for this meeting.')}
        </Alert>
      )}
      <TextField
        label={t('Recipients')}
        inputMode="email"
        placeholder="alex@example.com, sam@example.com"
        value={recipients}
        onChange={setRecipients}
      />
      <QuickAdd
        participants={session.participants}
        onAdd={(email) => setRecipients(addRecipient(recipients, email))}
      />
      <TextAreaField
        label={t('Personal Message (optional)')}
        rows={3}
        placeholder={t("Hey, here's the recap from our meeting...")}
        value={message}
        onChange={setMessage}
      />
      <IncludeOptions
        available={available}
        included={included}
        onChange={(change) => setChosen({ ...chosen, ...change })}
      />
      <DialogFooter>
        <Button type="button" variant="outline" onClick={actions.onClose}>
          {t('Cancel')}
        </Button>
        <Button type="submit" disabled={mail !== 'draft'} aria-busy={form.isBusy}>
          {{ draft: <Send aria-hidden />, sending: <Spinner />, sent: <Check aria-hidden /> }[mail]}
          {{ draft: t('Send Email'), sending: t('Sending...'), sent: t('Sent!') }[mail]}
        </Button>
      </DialogFooter>
    </Form>
  )
}

export interface MeetingShareModalProps extends MeetingShareActions {
  isOpen: boolean
  session: MeetingSession | null
}

/** Copies a meeting's public link, and mails its recap. */
export function MeetingShareModal({ isOpen, session, ...actions }: MeetingShareModalProps) {
  const t = useTranslation()
  if (!session) return null
  // The key starts the fields anew for another meeting, so recipients, choices and a token made
  // for one recording don't carry over to the next. A meeting without a recording is told apart by
  // its `sessionId`.
  return (
    <TitledDialog isOpen={isOpen} title={t('Share Meeting')} onClose={actions.onClose}>
      <ShareFields key={session.recordingId ?? session.sessionId} session={session} {...actions} />
    </TitledDialog>
  )
}
