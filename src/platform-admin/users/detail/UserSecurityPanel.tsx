/*
 * Lets staff disable, pause, enable or delete an account. The three access modes come from one
 * table and share one request, with a confirmation first where the table holds a question.
 * Deletion is a block of its own that is confirmed by typing the account's email address. It also
 * clears the cached account and leaves the page, whereas a change of access stays on it.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Ban, CircleCheck, CirclePause, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { AccessMode, PlatformAdminUser } from '@protocol/staff'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { formatMinorAmount } from '@/lib/money'
import { platformAdminApi } from '../../client'
import { AdminSection } from '../../kit/cards'
import { AdminActionButton } from '../../kit/controls'
import { refreshUserLists, userKey, useUserChange } from '../userQueries'

/** Disabling and pausing sign the person out at once, so both ask first. */
const ACCESS_BUTTONS = [
  {
    mode: 'disable',
    label: text('Disable'),
    icon: Ban,
    question: text('Disable this account?'),
    outcome: text(
      'They will be signed out and cannot sign in. Their meetings end, unless colleagues run them. Their event pages and shared recordings close, and they sell nothing. An agency loses its site and brand, for all its members.',
    ),
  },
  {
    mode: 'pause',
    label: text('Pause'),
    icon: CirclePause,
    question: text('Pause this account?'),
    outcome: text(
      'They will be signed out and cannot sign in. Their meetings end and none begins, unless colleagues run it.',
    ),
  },
  { mode: 'enable', label: text('Enable'), icon: CircleCheck, question: null, outcome: '' },
] as const

/**
 * `canWrite` means the right to close this account: the parent passes `may.close`, which is false
 * for one's own.
 */
interface UserSecurityPanelProps {
  user: PlatformAdminUser
  canWrite: boolean
  onDeleted: () => void
}

/**
 * The commission is an amount in cents, and a missing one counts as 0. The warning about it
 * appears only above 0, and it does not block the deletion.
 */
function DeleteAccount({
  user: { id, email, owedCommissionCents = 0 },
  onDeleted,
}: Omit<UserSecurityPanelProps, 'canWrite'>) {
  const t = useTranslation()
  const cache = useQueryClient()
  const [typed, setTyped] = useState('')
  // The order matters. If the request fails, it throws before the cache is touched, and the
  // account stays on screen. After a success the cached detail is removed, not refetched, since
  // there is nothing left to fetch, and the lists are refreshed so that they no longer offer the
  // account.
  async function deleteAccount() {
    // The typed text goes along with the request, in the spelling that staff used.
    await platformAdminApi.deleteAccount(id, typed)
    cache.removeQueries({ queryKey: userKey(id) })
    refreshUserLists(cache)
  }
  // `onDeleted` runs only after a success and takes staff back to where they came from, as this
  // page has lost its subject.
  const remove = useAction(deleteAccount, { done: t('User account deleted'), onDone: onDeleted })
  // Case does not matter, but a stray space does, as nothing is trimmed. The first condition
  // covers an account without an address: the untouched box would otherwise match it and enable
  // the button at once.
  const isConfirmed = email !== '' && typed.toLowerCase() === email.toLowerCase()
  return (
    <Field
      className="mt-auto rounded-lg border border-destructive/35 bg-destructive/7 p-4"
      label={t('Delete Account')}
      help={
        <>
          {t(
            'Type the email address to delete this account with all that it owns. Its events are cancelled, and an agency’s members lose its site and brand. This cannot be undone.',
          )}
          {owedCommissionCents > 0 && (
            <strong className="mt-1 block font-medium text-destructive">
              {t('They are owed {amount} of commission, which goes with the account.', {
                amount: formatMinorAmount(owedCommissionCents),
              })}
            </strong>
          )}
        </>
      }
    >
      {(attributes) => (
        <div className="flex gap-2">
          <Input
            {...attributes}
            autoComplete="off"
            placeholder={email}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
          <Button
            variant="destructive"
            disabled={!isConfirmed || remove.isBusy}
            onClick={() => void remove.run()}
          >
            <Trash2 aria-hidden />
            {t('Delete')}
          </Button>
        </div>
      )}
    </Field>
  )
}

/** Closes an account, opens it again, or deletes it. */
export function UserSecurityPanel({ user, canWrite, onDeleted }: UserSecurityPanelProps) {
  const t = useTranslation()
  // Optional: the buttons do not wait for it. The same text serves both disabling and pausing.
  const [reason, setReason] = useState('')
  // A reason goes along only when access is taken away. For 'enable' the request holds just the
  // mode, even if text is still in the box.
  const access = useUserChange(user.id, (mode: AccessMode) =>
    platformAdminApi.updateAccess(user.id, mode === 'enable' ? { mode } : { mode, reason }),
  )
  // Takes a whole entry of the table, so the question, the explanation and the mode that is sent
  // always belong together.
  async function change({ mode, label, question, outcome }: (typeof ACCESS_BUTTONS)[number]) {
    // The email address is handed over as the subject, so that staff can see whose account they
    // are about to close.
    const details = {
      description: outcome,
      subject: user.email,
      confirmLabel: label,
      cancelLabel: text('Cancel'),
      icon: 'shield',
    } as const
    // 'enable' has null as its question and runs at once. For the other two the request is sent
    // only if the dialog is confirmed; cancelling changes nothing and keeps the reason.
    if (!question || (await confirmDialog({ title: question, ...details }))) await access.run(mode)
  }
  // Without the right, the reason and the three buttons stay visible but disabled, while the block
  // for deletion is left out altogether.
  return (
    <AdminSection title={t('Security & Access')}>
      <Textarea
        aria-label={t('Reason')}
        placeholder={t('Reason')}
        disabled={!canWrite}
        value={reason}
        onChange={({ target }) => setReason(target.value)}
      />
      <div className="flex flex-wrap gap-2">
        {ACCESS_BUTTONS.map((button) => (
          <AdminActionButton
            key={button.mode}
            icon={button.icon}
            label={t(button.label)}
            disabled={!canWrite || access.isBusy}
            onClick={() => void change(button)}
          />
        ))}
      </div>
      {canWrite && <DeleteAccount user={user} onDeleted={onDeleted} />}
    </AdminSection>
  )
}
