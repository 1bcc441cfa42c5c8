/*
 * Asks for the password and a typed word, sends the deletion, and then replaces the form with a
 * status screen. On opening it also asks the server for a deletion accepted earlier, which leads
 * to the same status screen. A deletion that completes at once ends the local session, tells the
 * other tabs and leaves for sign-in, while one still pending is just shown. A failed request is
 * followed by a status check before an error reaches the form.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { AccountDeletionScreen } from '@/components/session/AccountDeletionScreen'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { authApi } from '@/lib/api/authApi'
import { text, useTranslation } from '@/lib/language/translate'
import type { AccountDeletionStatus } from '@/lib/session/accountDeletion'
import { endLocalSession, mayRedirectAfterSessionEnd } from '@/lib/session/endSession'
import { leaveForSignIn } from '@/lib/session/leaveForSignIn'
import { ACCOUNT_DELETED_NOTICE, broadcastAuthNotice } from '@/lib/session/tabs/authNotices'
import { getStoredUser } from '@/lib/session/tokenStore'
import { getUserId } from '@/lib/session/user'
import { isAgencyUser } from '@/lib/staffRoles'

/**
 * The same word is compared with what the user types, sent along with the request, and shown in
 * the label, so it is not translated.
 */
const CONFIRMATION = 'DELETE'
/**
 * Used both for ending the session and as the result given to the dialog, so the two report the
 * same state.
 */
const COMPLETED: AccountDeletionStatus = { completed: true }

/**
 * `text` marks these for translation, and `WhatGoes` translates them when it renders. They double
 * as React keys there, so no two may be equal.
 */
const WHAT_GOES = [
  text('Your profile, login credentials, and personal settings'),
  text('Your notifications, bookmarks, chat messages, and digital rewards'),
  text('Commission that you have not been paid'),
  text('Your private rooms, folders, brand kits, Studio assets, and uploaded files'),
  text('Your webinar registrations and lead submissions'),
  text('Your recordings, along with their stored video, transcript, notes, and chat files'),
]

/**
 * Added to the list above only when the stored user is an agency user.
 */
const AGENCY_GOES = text('Your agency’s site and brand. Its members keep their accounts')

/**
 * A failed status check gives null, just like an answer with nothing pending. The caller then goes
 * on with the error of the deletion itself instead of one from this check.
 */
async function findPendingDeletion(): Promise<AccountDeletionStatus | null> {
  const status = await authApi.getAccountDeletionStatus().catch(() => null)
  return status?.pending ? status : null
}

async function leaveDeletedAccount(userId: string) {
  // Ending the session is started but not yet awaited, so the other tabs are told without waiting
  // for it to finish. `mayLeave` is read at this point too, not after the wait. The redirect needs
  // both: the session has ended and leaving was allowed.
  const ended = endLocalSession({ deletionStatus: COMPLETED })
  const mayLeave = mayRedirectAfterSessionEnd()
  broadcastAuthNotice({ reason: ACCOUNT_DELETED_NOTICE, userId })
  if ((await ended) && mayLeave) leaveForSignIn()
}

/** A request that failed may have been accepted all the same: the server is asked before a failure is told. */
async function deleteAccount(password: string): Promise<AccountDeletionStatus> {
  // Read before the request, because the notice to the other tabs needs the id after the session
  // has begun to end.
  const userId = getUserId(getStoredUser())
  try {
    const answer = await authApi.deleteAccount(password, CONFIRMATION)
    // A pending deletion leaves the session alone, and the answer goes to the dialog to be
    // followed there.
    if (answer.pending) return answer
    // Not awaited, so the dialog can show the completed state while the session is being ended.
    void leaveDeletedAccount(userId)
    return COMPLETED
  } catch (cause) {
    // The answer can get lost after the server has accepted the deletion. If the server now
    // reports one as pending, that counts as success.
    const pending = await findPendingDeletion()
    if (pending) return pending
    // An error with both a status and a message is the server's own refusal, such as a 4xx answer
    // with its reason, and is passed on unchanged. One that lacks either, as when the network
    // drops, says nothing certain about the deletion and gets the text about the lost connection,
    // with the original kept as `cause`.
    const { status, message } = recordOf(cause)
    if (status && textOf(message)) throw cause
    throw new Error(
      text(
        'We lost the connection before deletion was confirmed. Reconnect and reopen this window to check its status.',
      ),
      { cause },
    )
  }
}

function WhatGoes() {
  const t = useTranslation()
  const items = isAgencyUser(getStoredUser()) ? [...WHAT_GOES, AGENCY_GOES] : WHAT_GOES
  return (
    <div className="flex flex-col gap-2 rounded-lg border border-destructive/40 bg-destructive/8 p-3 text-sm">
      <p className="font-medium">{t('What gets deleted:')}</p>
      <ul className="list-disc pl-5">
        {items.map((item) => (
          <li key={item}>{t(item)}</li>
        ))}
      </ul>
      <p className="text-xs text-muted-foreground">
        {t(
          'Your workspace goes with its events, contracts, leads and orders, also for your team. What you made in somebody else’s workspace, and said or wrote in their meetings, stays there. Required billing history is kept.',
        )}{' '}
        {t(
          'Deleted files leave your account right away. Once each file is removed from storage, a protected backup copy is kept for about 30 days, then erased for good.',
        )}
      </p>
    </div>
  )
}

function StatusDialog({ status }: { status: AccountDeletionStatus }) {
  const t = useTranslation()
  // `open` is fixed and no change handler is given, so neither Escape nor a click outside closes
  // it, and the close button is switched off.
  return (
    <Dialog open>
      <DialogContent closeButton={false} className="p-0 [&>main]:min-h-0">
        <DialogTitle className="sr-only">{t('Account deletion status')}</DialogTitle>
        <DialogDescription className="sr-only">
          {t('The current status of your accepted deletion.')}
        </DialogDescription>
        <AccountDeletionScreen initialStatus={status} />
      </DialogContent>
    </Dialog>
  )
}

/** Deletes the signed-in user's account. Once that is accepted, it shows how far it is and closes no more. */
export default function DeleteAccountDialog({
  brandName,
  onClose,
}: {
  brandName: string
  onClose: () => void
}) {
  const t = useTranslation()
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const [accepted, setAccepted] = useState<AccountDeletionStatus | null>(null)
  // The result of `deleteAccount`, pending or completed, lands in `accepted` and switches the
  // dialog to the status screen. An error leaves `accepted` null, so the form stays with the
  // message above its fields.
  const { run, isBusy, error } = useAction(deleteAccount, { onDone: setAccepted })
  const { data: earlier } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['account-deletion'],
    queryFn: () => authApi.getAccountDeletionStatus(),
  })
  // The result of this dialog's own request wins over the earlier status. While that query is
  // loading, has failed or reports nothing pending, the form shows.
  const status = accepted ?? (earlier?.pending && earlier)
  if (status) return <StatusDialog status={status} />

  // The comparison is exact: "delete" or "DELETE " with a trailing space keeps the button
  // disabled. Being false while busy, it also stops a second submit from the keyboard.
  const canDelete = password !== '' && confirmation === CONFIRMATION && !isBusy
  // Splitting the translated sentence at the word lets the label set it in bold wherever the
  // language puts it. In English, "Type DELETE to confirm" gives "Type " and " to confirm".
  const [before, after] = t('Type {word} to confirm', { word: CONFIRMATION }).split(CONFIRMATION)
  return (
    <TitledDialog
      title={t('Delete Account Permanently')}
      description={t(
        'This action is permanent and cannot be undone. You are about to delete your {brandName} account.',
        { brandName },
      )}
      onClose={() => !isBusy && onClose()}
    >
      <WhatGoes />
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault()
          if (canDelete) void run(password)
        }}
      >
        {error && <Alert>{error}</Alert>}
        <TextField
          label={t('Enter your password to confirm')}
          type="password"
          autoComplete="current-password"
          placeholder={t('Your password')}
          disabled={isBusy}
          value={password}
          onChange={setPassword}
        />
        <TextField
          label={
            <span>
              {before}
              <strong className="font-mono text-destructive">{CONFIRMATION}</strong>
              {after}
            </span>
          }
          autoComplete="off"
          autoCapitalize="characters"
          placeholder={CONFIRMATION}
          disabled={isBusy}
          value={confirmation}
          onChange={setConfirmation}
        />
        <DialogFooter>
          <Button type="button" variant="outline" disabled={isBusy} onClick={onClose}>
            {t('Cancel')}
          </Button>
          <Button type="submit" variant="destructive" disabled={!canDelete}>
            {isBusy && <Spinner />}
            {isBusy ? t('Deleting...') : t('Delete My Account')}
          </Button>
        </DialogFooter>
      </form>
    </TitledDialog>
  )
}
