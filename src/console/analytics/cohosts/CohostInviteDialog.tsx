/*
 * Asks for one email address, hands it to the caller's invite action and reports the outcome in a
 * toast. The typed text is trimmed on each render, and the trimmed value both decides whether
 * sending is possible and is what gets sent. Success closes the dialog, while a failure leaves it
 * open with the message at the field.
 */
import { useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { inviteOutcomeText } from './cohostApi'

export function CohostInviteDialog({
  onInvite,
  onClose,
}: {
  /**
   * Resolves to a record whose status and emailSent choose the wording of the toast.
   */
  onInvite: (email: string) => Promise<AnyRecord>
  onClose: () => void
}) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  const email = typed.trim()
  const { run, isBusy, error, clearError } = useAction(onInvite, {
    failed: t("Couldn't send the invite. Please try again."),
    showsErrorInPlace: true,
    onDone({ status, emailSent }) {
      // The invite itself stands even if its email didn't go out, hence a warning and not an
      // error, and the dialog closes either way.
      const tell = emailSent ? toast.success : toast.warning
      tell(t(inviteOutcomeText(status, Boolean(emailSent)), { email }))
      onClose()
    },
  })
  // Closing by way of the dialog's frame is ignored while the invite is on its way, in step with
  // the disabled Cancel button.
  return (
    <TitledDialog
      title={t('Invite Co-Host')}
      description={t(
        'Co-hosts can manage participants, share their screen and run the session in this room.',
      )}
      onClose={() => !isBusy && onClose()}
    >
      <form
        noValidate
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // Blank input sends nothing. As the form is noValidate, the browser's own address check
          // is off, and any other text, even "sam", goes to onInvite.
          if (email) void run(email)
        }}
      >
        <TextField
          label={t('Email address')}
          error={error}
          required
          type="email"
          placeholder="sam@example.com"
          value={typed}
          onChange={(typed) => {
            setTyped(typed)
            clearError()
          }}
        />
        <div className="rounded-lg bg-muted/50 p-3 text-sm">
          <p className="font-medium">{t('What happens next:')}</p>
          <ul className="mt-1 list-disc pl-5 text-muted-foreground">
            <li>{t('If they have an Halvo account, they become a co-host of this room right away')}</li>
            <li>
              {t("If they don't, they show as Invite pending until they first open this room signed in")}
            </li>
            <li>{t('Either way, Halvo emails them a link to the room')}</li>
          </ul>
        </div>
        <DialogFooter>
          <Button type="button" variant="outline" disabled={isBusy} onClick={onClose}>
            {t('Cancel')}
          </Button>
          <Button type="submit" disabled={isBusy || !email}>
            {isBusy ? t('Inviting...') : t('Send Invitation')}
          </Button>
        </DialogFooter>
      </form>
    </TitledDialog>
  )
}
