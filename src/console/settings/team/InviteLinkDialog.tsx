import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'

/** Hands over an invitation's link that no mail has carried. */
export default function InviteLinkDialog({ url, onClose }: { url: string; onClose: () => void }) {
  const t = useTranslation()
  const copy = async () => {
    if (!(await copyTextWithFallback(url))) return void toast.error(t('Could not copy to clipboard'))
    toast.success(t('Copied to clipboard!'))
    onClose()
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('New invitation link')}</DialogTitle>
          <DialogDescription>
            {t(
              'Copy this link and share it privately with the invited person. Studio did not send an email.',
            )}
          </DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <Button onClick={() => void copy()}>{t('Copy link')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
