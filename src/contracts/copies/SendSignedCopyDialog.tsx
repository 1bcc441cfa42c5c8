/*
 * Lets the user choose which parties of a copy receive the signed PDF by mail, and asks for the
 * mails to be queued. The addressees are derived from the copy and start out ticked. The ticks are
 * kept here, while the request and its result live in `useDialogRequest`; `RequestDialog` triggers
 * the sending and then puts the confirmation in place of the list.
 */
import { useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Checkbox } from '@/components/ui/Checkbox'
import { useTranslation } from '@/lib/language/translate'
import { DoneLine, RequestDialog } from './dialogParts'
import type { CopyDialogProps, SentCopy } from './sentCopy'
import { useDialogRequest } from './useDialogRequest'

/** Signers, then observers; each address once. */
function addresseesOf({ recipients, observers }: SentCopy) {
  // Holds addresses in the form used for comparing them: trimmed and in lower case.
  const seen = new Set([''])
  // The first entry with an address wins, so somebody who is both signer and observer is listed as
  // a signer. Its spelling is returned untouched. `index` counts in the joined list before
  // anything is dropped: with 2 recipients, index 2 is the first observer even if a recipient was
  // left out.
  return [...recipients, ...observers].flatMap(({ name, email }, index) => {
    const address = email?.trim().toLowerCase() ?? ''
    if (!email || seen.has(address)) return []
    seen.add(address)
    return [{ name, email, isObserver: index >= recipients.length }]
  })
}

/** Mails the final PDF again to the chosen parties of a completed copy. */
export function SendSignedCopyDialog({ copy, changes, onClose }: CopyDialogProps) {
  const t = useTranslation()
  const request = useDialogRequest<{ queued: number }>()
  const addressees = addresseesOf(copy)
  // Ticks are remembered by address, which is unique after `addresseesOf`. The initial value is
  // taken on the first render only, so a party that a later `copy` brings along starts unticked.
  const [picked, setPicked] = useState(() => addressees.map(({ email }) => email))
  const send = () => request.send((signal) => changes.sendSignedCopy(copy, picked, signal))
  // Undefined until the request has succeeded. The `done` line is built on each render regardless,
  // but `RequestDialog` shows it only at the end.
  const count = request.result?.queued
  // With nobody ticked, `run` is undefined and the submit button is disabled. That also covers a
  // copy without any address, for which the text suggests the download instead.
  return (
    <RequestDialog
      title={t('Send signed copy')}
      subject={copy.title}
      request={request}
      submit={{
        label: t('Send signed copy'),
        busyLabel: t('Sending…'),
        run: picked.length > 0 ? send : undefined,
      }}
      done={
        <DoneLine>
          {count === 1
            ? t('Signed copy queued for 1 recipient. Delivery is not yet confirmed.')
            : t('Signed copy queued for {count} recipients. Delivery is not yet confirmed.', { count })}
        </DoneLine>
      }
      onClose={onClose}
    >
      <p>
        {addressees.length > 0
          ? t('Choose who receives the signed PDF by email.')
          : t('Nobody on this contract has an email on file. Download the PDF and share it another way.')}
      </p>
      <ul className="divide-y rounded-xl border empty:hidden">
        {addressees.map(({ name, email, isObserver }) => (
          <li key={email}>
            <label className="flex cursor-pointer items-center gap-3 px-3.5 py-3">
              <Checkbox
                checked={picked.includes(email)}
                onCheckedChange={(isPicked) =>
                  setPicked(isPicked ? [...picked, email] : picked.filter((other) => other !== email))
                }
              />
              <span className="grid min-w-0 flex-1 wrap-anywhere">
                <span className="font-medium">{name}</span>
                <span className="text-xs text-muted-foreground">{email}</span>
              </span>
              {isObserver && <Badge variant="outline">{t('Receives a copy')}</Badge>}
            </label>
          </li>
        ))}
      </ul>
    </RequestDialog>
  )
}
