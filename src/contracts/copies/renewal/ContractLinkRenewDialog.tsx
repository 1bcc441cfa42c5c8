/*
 * Sends new signing links for one copy or a group, with addresses and a deadline that the user can
 * adjust. The rows and the deadline start from the copies and then live in the dialog; submitting
 * passes both to the function from `createLinkRenewal`, which renews copy by copy. That function
 * remembers what is done, so it has to stay the same for as long as the dialog is open. Once a
 * request has started, the settings are locked, unless it fails because of the input.
 */
import { useState } from 'react'
import { isContractLinkOpen } from '@protocol/contracts/expiry'
import { Alert } from '@/components/ui/Alert'
import { TextField } from '@/components/ui/TextField'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { isValidContractEmail } from '../../core/document/isValidContractEmail'
import { ContractLinkExpiryPicker } from '../../pickers/ContractLinkExpiryPicker'
import { DoneLine, RequestDialog } from '../dialogParts'
import type { SentCopy } from '../sentCopy'
import { useDialogRequest } from '../useDialogRequest'
import { createLinkRenewal, deadlineOf, hasNoAddress, type RenewalRow, renewalRowsOf } from './linkRenewal'

/**
 * An address that cannot be edited here does not hold up sending, whatever it contains.
 */
const isReady = ({ isEditable, email }: RenewalRow) => !isEditable || isValidContractEmail(email.trim())

/**
 * The order of the cases counts: a locked address is explained first, even when it is missing.
 * Outer spaces and letter case are no change, so ' ANN' against 'ann' still reads as the email on
 * file.
 */
function noteOn({ isEditable, original, email }: RenewalRow, t: Translate): string {
  if (!isEditable)
    return t(
      'This address belongs to their signing identity. Update it through their account or registration.',
    )
  if (!original) return t('No email on file. Add one to send the link.')
  return email.trim().toLowerCase() === original.toLowerCase()
    ? t('Email on file. Change it if they asked to use a different one.')
    : t('Updated from {email}. The new link goes here, and this email is saved on their copy.', {
        email: original,
      })
}

interface AddressFieldProps {
  row: RenewalRow
  isOptional: boolean
  onChange: (email: string) => void
}

function AddressField({ row, isOptional, onChange }: AddressFieldProps) {
  const t = useTranslation()
  // A blank field shows no error; `required` and the submit condition deal with it.
  const error = row.email.trim() && !isReady(row) && t('Enter a valid email address.')
  return (
    <TextField
      label={`${t('Signer')}: ${row.name}`}
      help={noteOn(row, t)}
      error={error}
      type="email"
      placeholder={t('Email')}
      maxLength={254}
      readOnly={!row.isEditable}
      required={row.isEditable && !isOptional}
      value={row.email}
      onChange={onChange}
    />
  )
}

interface ContractLinkRenewDialogProps {
  title: string
  copies: readonly SentCopy[]
  isGroup?: boolean
  api: ContractManagerApi
  timeZone: string
  onClose: () => void
}

/**
 * Words the summary from the rows as they are now, so the number of copies follows the addresses
 * being typed.
 */
function describeRenewal(props: ContractLinkRenewDialogProps, rows: readonly RenewalRow[], t: Translate) {
  const kept = t('The old link no longer works, and any signatures already added are kept.')
  // No rows means that each signer has signed. The link can still be renewed, so only its expiry
  // is mentioned.
  if (rows.length === 0) return `${t('The signing link is renewed with the expiry you choose.')} ${kept}`
  // Counts copies, not people. A witness on c1 and c2 plus a signer on c1 give a set of two. Rows
  // without an address add nothing.
  const renewed = new Set(rows.filter((row) => !hasNoAddress(row)).flatMap(({ copyIds }) => copyIds))
  // While no row has an address the set is empty, and the total is named instead of 0.
  const count = renewed.size || props.copies.length
  const ofGroup =
    count === 1
      ? t('New signing links are prepared for the unsigned Signers on 1 copy of {name}.', {
          name: props.title,
        })
      : t('New signing links are prepared for the unsigned Signers on {count} copies of {name}.', {
          count,
          name: props.title,
        })
  const prepared = props.isGroup
    ? ofGroup
    : t('A new signing link is prepared for {name} for {contract}.', {
        name: rows.map(({ name }) => name).join(', '),
        contract: props.title,
      })
  return `${prepared} ${t('Signers receive an email when it is their turn.')} ${kept}`
}

/** Gives a copy, or the unsigned copies of a group, new links; signatures are kept. */
export function ContractLinkRenewDialog(props: ContractLinkRenewDialogProps) {
  const { copies, api, isGroup } = props
  const t = useTranslation()
  // Created once, through the initializer. It holds the copies still to do, their request keys and
  // the skipped count; a new one on each render would make a retry begin again with copies already
  // renewed.
  const [renew] = useState(() => createLinkRenewal(api, copies))
  // An edit replaces one row and keeps its `key`, which was built from the address on file. The
  // field therefore keeps its focus while the address changes.
  const [rows, setRows] = useState(() => renewalRowsOf(copies))
  // Starts at the latest deadline of the copies, or at null if one has none or the latest has
  // passed.
  const [expiresAt, setExpiresAt] = useState(() => deadlineOf(copies))
  const request = useDialogRequest<{ skipped: number }>(
    text('Send not confirmed. Retry the same settings safely.'),
  )
  // A retry repeats the same settings, unless it was these that the server refused.
  const isFixed = request.state.at !== 'idle' && request.failure?.kind !== 'input'
  // Of a group, those who can be reached are reminded.
  const isOptional = (row: RenewalRow) => isGroup === true && hasNoAddress(row) && !rows.every(hasNoAddress)
  // In a group with one reachable signer, a blank row does not block sending. If all rows are
  // blank, none is optional and at least one address has to be filled in.
  const areReady = rows.every((row) => isReady(row) || isOptional(row))
  // With no rows `areReady` is true, so a fully signed copy can get a new link. The deadline is
  // not checked again once the settings are fixed: a retry has to repeat them even if it has
  // passed since.
  const canSend = copies.length > 0 && areReady && (isFixed || isContractLinkOpen(expiresAt))
  // `skipped` counts copies that the server reported as changed, added up over the retries. Zero,
  // like no result yet, selects the plain message.
  const done = request.result?.skipped ? (
    <Alert severity="warning">
      {t(
        'Some copies changed while sending. The other copies were updated. Close and refresh to see the current progress.',
      )}
    </Alert>
  ) : (
    <DoneLine>{t('The new links are ready. Signers receive an email when it is their turn.')}</DoneLine>
  )
  return (
    <RequestDialog
      title={t('Send a new signing link')}
      request={request}
      submit={{
        label: isGroup ? t('Send new links') : t('Send new link'),
        busyLabel: t('Sending…'),
        run: canSend ? () => request.send((signal) => renew(rows, expiresAt, signal)) : undefined,
      }}
      done={done}
      onClose={props.onClose}
    >
      <p className="wrap-anywhere">{describeRenewal(props, rows, t)}</p>
      {rows.length === 0 ? (
        <Alert severity="info">
          {t(
            'All Signers have signed. The Host or Co-host can open this contract from their account to finish signing.',
          )}
        </Alert>
      ) : (
        <fieldset disabled={isFixed} className="grid min-w-0 gap-4">
          <legend className="mb-3 font-semibold">{t('Send to')}</legend>
          {rows.map((row) => (
            <AddressField
              key={row.key}
              row={row}
              isOptional={isOptional(row)}
              onChange={(email) => setRows(rows.map((other) => (other === row ? { ...row, email } : other)))}
            />
          ))}
        </fieldset>
      )}
      <ContractLinkExpiryPicker
        variant="send"
        timeZone={props.timeZone}
        disabled={isFixed}
        value={expiresAt}
        onChange={setExpiresAt}
      />
    </RequestDialog>
  )
}
