/*
 * Edits the email settings of a batch send: sender, subject, message, attachments, link expiry,
 * observers and what follows signing. The sections read their values from the live form.state and
 * pass edits to form.change, so they hold no copies of the settings. Files and observers are added
 * through form.attach and form.addObserver, but removed by giving form.change a shortened list.
 * Errors come from emailGapsOf and stay hidden until wasValidated is set.
 */
import { useQuery } from '@tanstack/react-query'
import { Paperclip, X } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { NativeSelectField } from '../../controls/labeledFields'
import { ContractLinkExpiryPicker } from '../../pickers/ContractLinkExpiryPicker'
import type { BatchSend } from '../state/BatchSend'
import { emailGapsOf } from '../state/sendRules'
import { ContactInputs, Section } from './stepParts'

interface PartProps {
  form: BatchSend
}

/**
 * The remove button shows only an icon, so its label carries the item's name; otherwise several
 * chips would have buttons that a screen reader cannot tell apart.
 */
function Chip({ name, note, onRemove }: { name: string; note: string; onRemove: () => void }) {
  const t = useTranslation()
  return (
    <span className="flex max-w-full items-center gap-2 rounded-lg bg-secondary pl-3">
      <span className="truncate font-medium">{name}</span>
      <span className="truncate text-xs text-muted-foreground">{note}</span>
      <Button
        type="button"
        variant="ghost"
        size="icon"
        aria-label={t('Remove {name}', { name })}
        onClick={onRemove}
      >
        <X aria-hidden />
      </Button>
    </span>
  )
}

/**
 * Sizes are rounded up to whole KB: 1 byte shows as 1 KB, and 1,025 bytes as 2 KB. Removal goes by
 * the index in the rendered list, and toSpliced returns a new array, so the one in the state is
 * not mutated. Any running activity disables the attach button, but only 'uploading' shows the
 * spinner.
 */
function Attachments({ form }: PartProps) {
  const t = useTranslation()
  const {
    setup: { files },
    activity,
  } = useLive(form.state)
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <div className="flex flex-wrap items-center gap-2">
      {files.map(({ id, name, size }, index) => (
        <Chip
          key={id}
          name={name}
          note={`${Math.ceil(size / 1024)} KB`}
          onRemove={() => form.change({ files: files.toSpliced(index, 1) })}
        />
      ))}
      <Button
        type="button"
        variant="outline"
        disabled={activity !== null}
        onClick={() => chooser.current?.click()}
      >
        {activity === 'uploading' ? <Spinner /> : <Paperclip aria-hidden />}
        {t('Attach files')}
      </Button>
      <span className="text-xs text-muted-foreground">
        {t('PDF, PNG, JPEG or Word · up to 5 files, 10 MB in total')}
      </span>
      <input
        ref={chooser}
        hidden
        multiple
        type="file"
        accept=".pdf,.png,.jpg,.jpeg,.docx"
        aria-label={t('Attachments')}
        onChange={({ target }) => {
          // Array.from has to copy the files before the next line clears the input, because
          // clearing it also empties its list of files.
          void form.attach(Array.from(target.files ?? []))
          // Without this, choosing the same file again, for example after removing its chip, would
          // leave the input's value unchanged and fire no change event.
          target.value = ''
        }}
      />
    </div>
  )
}

function Invitation({ form }: PartProps) {
  const t = useTranslation()
  const { setup, wasValidated } = useLive(form.state)
  const { api } = form
  const { data } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-senders'],
    // Passing the signal on lets React Query abort the request when nothing on the page uses its
    // answer any more.
    queryFn: ({ signal }) => api.senders({ signal }),
  })
  // Empty while the query is loading or after it has failed. The select still has an option then,
  // because the current fromEmail is added to the list. The Set drops doubles: with A and B
  // allowed and B chosen, there are two options, not three.
  const allowed = data?.senders ?? []
  // Worked out from the current setup at each render, so a mark goes away as soon as its input is
  // right.
  const gaps = emailGapsOf(setup)
  return (
    <Section title={t('The invitation')}>
      <div className="grid gap-4 @xl:grid-cols-2">
        <TextField
          label={t('Sender name')}
          error={wasValidated && gaps.fromName && t('Enter a full name.')}
          maxLength={200}
          value={setup.fromName}
          onChange={(fromName) => form.change({ fromName })}
        />
        <NativeSelectField
          label={t('Sender email')}
          error={wasValidated && gaps.fromEmail && t('Enter a valid email address.')}
          value={setup.fromEmail}
          onChange={(fromEmail) => form.change({ fromEmail })}
        >
          {Array.from(new Set([...allowed, setup.fromEmail]), (address) => (
            <option key={address}>{address}</option>
          ))}
        </NativeSelectField>
      </div>
      <TextField
        label={t('Subject')}
        help={t('{contract} and {signer} are replaced by the names.', {
          contract: '{{contract_name}}',
          signer: '{{recipientName}}',
        })}
        error={wasValidated && gaps.subject && t('Enter a subject.')}
        maxLength={500}
        value={setup.subject}
        onChange={(subject) => form.change({ subject })}
      />
      <TextAreaField
        label={t('Message (optional)')}
        rows={4}
        maxLength={10_000}
        value={setup.message}
        onChange={(value) => form.change({ message: value })}
      />
      <Attachments form={form} />
    </Section>
  )
}

/**
 * The half-typed recipient is kept in setup.observerDraft, not in component state. It therefore
 * outlasts this component, and it counts as a change for isChanged, which fingerprints the whole
 * setup. The chips are keyed by email, so React needs the addresses in the list to differ.
 */
function Observers({ form }: PartProps) {
  const t = useTranslation()
  const { observers, observerDraft } = useLive(form.state).setup
  return (
    <Section
      title={t('Further recipients')}
      hint={t('They get the emails about this contract and sign nothing.')}
    >
      <div className="flex flex-wrap gap-2 empty:hidden">
        {observers.map(({ name, email }, index) => (
          <Chip
            key={email}
            name={name}
            note={email}
            onRemove={() => form.change({ observers: observers.toSpliced(index, 1) })}
          />
        ))}
      </div>
      <ContactInputs
        labels={{ name: t('Full name'), email: t('Email address'), submit: t('Add recipient') }}
        value={observerDraft}
        onChange={(typed) => form.change({ observerDraft: typed })}
        onSubmit={() => form.addObserver()}
      />
    </Section>
  )
}

function AfterSigning({ form }: PartProps) {
  const t = useTranslation()
  const { setup, wasValidated } = useLive(form.state)
  return (
    <Section title={t('After signing')}>
      <SwitchRow
        label={t('Email me for each signature or proposed change')}
        checked={setup.notifyHost}
        onChange={(notifyHost) => form.change({ notifyHost })}
      />
      <SwitchRow
        label={t('Send signers on to a web page')}
        checked={setup.redirect}
        onChange={(redirect) => form.change({ redirect })}
      />
      {setup.redirect && (
        <div className="grid gap-4 @xl:grid-cols-[1fr_13rem]">
          <TextField
            type="url"
            label={t('Web address')}
            error={wasValidated && emailGapsOf(setup).url && t('Enter an address that begins with https://')}
            placeholder="https://"
            maxLength={2048}
            value={setup.url}
            onChange={(url) => form.change({ url })}
          />
          <NativeSelectField
            label={t('Opens in')}
            value={setup.target}
            onChange={(target) => form.change({ target: target === 'new' ? 'new' : 'same' })}
          >
            <option value="same">{t('The same tab')}</option>
            <option value="new">{t('A new tab')}</option>
          </NativeSelectField>
        </div>
      )}
    </Section>
  )
}

/** The third step: the invitation, how long its link works, and who else gets it. */
export function EmailStep({ form }: PartProps) {
  // This is null in a new send until a choice is made. The time zone passed along with it is
  // optional in SendingHost, so the picker may get undefined.
  const { expiry } = useLive(form.state).setup
  return (
    <>
      <Invitation form={form} />
      <ContractLinkExpiryPicker
        variant="send"
        value={expiry}
        timeZone={form.host.timeZone}
        onChange={(chosen) => form.change({ expiry: chosen })}
      />
      <Observers form={form} />
      <AfterSigning form={form} />
    </>
  )
}
