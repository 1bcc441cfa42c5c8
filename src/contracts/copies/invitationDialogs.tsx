/*
 * Dialogs that help a signer reach the contract: one mails the invitation again, one fetches a
 * private link to share by hand, and one adds a missing address. Each passes its action to
 * `useDialogRequest` and leaves the buttons, the failure message and the closing step to
 * `RequestDialog`. Where a signer is chosen, changing the choice also clears the last failure, so
 * that a message does not outlive the input it was about.
 */
import { Copy } from 'lucide-react'
import { useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { NativeSelect } from '../controls/NativeSelect'
import { isSignerRole } from '../core/document/roles'
import { signersWithoutEmail } from '../library/rows/rowActions'
import { DoneLine, RequestDialog } from './dialogParts'
import type { CopyDialogProps } from './sentCopy'
import { useDialogRequest } from './useDialogRequest'

/**
 * The count is of queued mails, so the sentences promise no delivery. Zero has its own sentence
 * because a request can succeed without inviting anybody.
 */
function describeQueued(count: number, t: Translate): string {
  if (count === 0) return t('No invitation was sent.')
  if (count === 1) return t('Invitation queued for 1 signer. Delivery is not yet confirmed.')
  return t('Invitation queued for {count} signers. Delivery is not yet confirmed.', { count })
}

/**
 * Joins up to two separately translated sentences. With 2 queued and 1 skipped, the sentence for 2
 * signers is followed by the one for 1 skipped signer; with 0 skipped, the first stands alone.
 */
function describeResend({ queued, skipped }: { queued: number; skipped: number }, t: Translate): string {
  const sent = describeQueued(queued, t)
  if (skipped === 0) return sent
  return skipped === 1
    ? `${sent} ${t('1 signer was skipped because no email address is on file.')}`
    : `${sent} ${t('{count} signers were skipped because no email address is on file.', { count: skipped })}`
}

/** Mails the invitation again to whoever may sign now. */
export function ResendInvitationDialog({ copy, changes, onClose }: CopyDialogProps) {
  const t = useTranslation()
  const request = useDialogRequest<{ queued: number; skipped: number }>()
  // No signer is named here. Who gets a mail is settled behind `resendCopy`, and the result only
  // tells how many were queued and skipped.
  const run = () => request.send((signal) => changes.resendCopy(copy, signal))
  return (
    <RequestDialog
      title={t('Resend invitation')}
      subject={copy.title}
      request={request}
      submit={{ label: t('Resend invitation'), busyLabel: t('Working…'), run }}
      done={request.result && <DoneLine>{describeResend(request.result, t)}</DoneLine>}
      onClose={onClose}
    >
      <p>
        {t(
          'Queue an invitation for the next signer in order, or unsigned signers with an email when signing is not sequential. Invitations already waiting for delivery are reused.',
        )}
      </p>
    </RequestDialog>
  )
}

/**
 * The link stands in a read-only input that selects its whole text on focus, so it can still be
 * copied by hand when the button fails.
 */
function PrivateLink({ url }: { url: string }) {
  const t = useTranslation()
  // Keeps the sentence untranslated; `t` is applied on rendering. The status element around it
  // exists from the start, because screen readers announce changes within such a region more
  // reliably than a region that appears with its text.
  const [note, setNote] = useState('')
  const copy = async () =>
    setNote(
      (await copyTextWithFallback(url))
        ? text('Link copied.')
        : text('Select the link above and copy it manually.'),
    )
  return (
    <Field label={t('Private signer link')} help={<span role="status">{note && t(note)}</span>}>
      {(attributes) => (
        <div className="flex gap-2">
          <Input {...attributes} readOnly value={url} onFocus={({ target }) => target.select()} />
          <Button type="button" variant="outline" onClick={() => void copy()}>
            <Copy aria-hidden />
            {t('Copy link')}
          </Button>
        </div>
      )}
    </Field>
  )
}

/** Fetches one signer's private link, to be shared another way than by mail. */
export function SignerLinkDialog({ copy, api, onClose }: CopyDialogProps) {
  const t = useTranslation()
  const request = useDialogRequest<{ url: string }>()
  // Whoever has signed needs no link and is not offered.
  const unsigned = copy.recipients.filter(({ signed }) => !signed)
  // Prefers the first unsigned recipient with a signer's role, then falls back to the first
  // unsigned one. If everybody has signed this is undefined, and so is `run`, which disables the
  // submit button.
  const [signer, setSigner] = useState(unsigned.find(isSignerRole) ?? unsigned[0])
  // Called in two steps: the role is fixed during rendering, and the function that comes back is
  // what the submit button runs.
  const fetchLink = (roleId: string) => () =>
    request.send((signal) => api.copySignerLink(copy.id, { revision: copy.revision, roleId }, { signal }))
  // The select is locked once the request is done, because the link below it belongs to the signer
  // chosen at that time. Another choice would put one person's name above another's link.
  const choice = (
    <>
      <Field label={t('Signer')}>
        {(attributes) => (
          <NativeSelect
            {...attributes}
            disabled={request.state.at === 'done'}
            value={signer?.roleId}
            onChange={({ target }) => {
              // The select yields only a role id, so the recipient is looked up again; the
              // missing-address warning needs the whole entry.
              setSigner(unsigned.find(({ roleId }) => roleId === target.value))
              request.clearFailure()
            }}
          >
            {unsigned.map(({ roleId, name, email }) => (
              <option key={roleId} value={roleId}>
                {email ? `${name} (${email})` : t('{name} (no email on file)', { name })}
              </option>
            ))}
          </NativeSelect>
        )}
      </Field>
      {signer && !signer.email && (
        <Alert severity="warning">
          {t('This link cannot be opened until an email address is added for this signer.')}
        </Alert>
      )}
      {request.result && <PrivateLink url={request.result.url} />}
    </>
  )
  // No `done` is passed, so `RequestDialog` keeps this content after success instead of replacing
  // it. That is where the fetched link appears.
  return (
    <RequestDialog
      title={t('Copy signer link')}
      subject={copy.title}
      request={request}
      submit={{
        label: t('Get signer link'),
        busyLabel: t('Working…'),
        run: signer && fetchLink(signer.roleId),
      }}
      onClose={onClose}
    >
      <p>
        {t(
          'Choose the signer whose private link you want to share. Signing order still applies. Email verification is required to use this link.',
        )}
      </p>
      {choice}
    </RequestDialog>
  )
}

/** Gives an address to a signer who has none, so that they can be invited. */
export function ContractAddEmailDialog({ copy, changes, onClose }: CopyDialogProps) {
  const t = useTranslation()
  const request = useDialogRequest<{ delivery: string }>(
    text('The address could not be saved. Try again or refresh the list.'),
  )
  // Only these signers can be chosen, so this dialog does not change an address that is already on
  // file.
  const signers = signersWithoutEmail(copy)
  // Signer and address form one entry, because an address means nothing without the signer it was
  // typed for.
  const [entry, setEntry] = useState({ roleId: signers[0]?.roleId ?? '', email: '' })
  // Both inputs write through here. Choosing another signer passes an empty address, so what was
  // typed for one person is not saved for the next; typing keeps the chosen role.
  const enter = (roleId: string, email: string) => {
    setEntry({ roleId, email })
    request.clearFailure()
  }
  // Passes the address on as typed. The `trim` at `run` only tests that there is more than blanks
  // and does not alter what is sent.
  const save = () =>
    request.send((signal) => changes.saveSignerEmail(copy, entry.roleId, entry.email, signal))
  // The numbers before the names are positions in this list of signers without an address, not
  // places in the signing order. If the first recipient has an address and the second has none,
  // the second can appear as 1. They also tell apart signers of the same name.
  return (
    <RequestDialog
      title={t('Add email')}
      subject={copy.title}
      request={request}
      submit={{
        label: t('Add email'),
        busyLabel: t('Saving...'),
        run: entry.email.trim() ? save : undefined,
      }}
      done={
        <DoneLine>
          {t('Email address added.')}{' '}
          {request.result?.delivery === 'invitation_queued'
            ? t('The invitation is queued.')
            : t('The invitation will be queued when it is this signer’s turn.')}
        </DoneLine>
      }
      onClose={onClose}
    >
      <Field label={t('Signer')}>
        {(attributes) => (
          <NativeSelect
            {...attributes}
            value={entry.roleId}
            onChange={({ target }) => enter(target.value, '')}
          >
            {signers.map(({ roleId, name }, index) => (
              <option key={roleId} value={roleId}>{`${index + 1}. ${name}`}</option>
            ))}
          </NativeSelect>
        )}
      </Field>
      <TextField
        label={t('Email address')}
        data-autofocus=""
        type="email"
        required
        maxLength={254}
        autoCapitalize="none"
        value={entry.email}
        onChange={(typed) => enter(entry.roleId, typed)}
      />
    </RequestDialog>
  )
}
