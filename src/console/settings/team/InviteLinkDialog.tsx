/*
 * Shows a dialog whose one button copies the invitation link it is given, reports the result in a
 * toast, and closes after a successful copy.
 */
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'

/** Hands over an invitation's link that no mail has carried. */
export default function InviteLinkDialog({ url, onClose }: { url: string; onClose: () => void }) {
  const t = useTranslation()
  const copy = async () => {
    // A failed copy returns before `onClose`, so the dialog stays open and the button can be
    // pressed again while the link is still at hand.
    if (!(await copyTextWithFallback(url))) return void toast.error(t('Could not copy to clipboard'))
    toast.success(t('Copied to clipboard!'))
    onClose()
  }
  return (
    <TitledDialog
      title={t('New invitation link')}
      description={t(
        'Copy this link and share it privately with the invited person. Studio did not send an email.',
      )}
      onClose={onClose}
    >
      <DialogFooter>
        <Button onClick={() => void copy()}>{t('Copy link')}</Button>
      </DialogFooter>
    </TitledDialog>
  )
}
