/*
 * Wraps the shared rewards content in a side sheet with its own header and close button. Whether
 * it is open is up to the parent: the panel keeps no state and reports closing through onClose.
 */
import { Coins, X } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { useTranslation } from '@/lib/language/translate'
import RewardsDialogContent from './dialog/RewardsDialogContent'

/** The rewards as a panel at the Studio's right edge, under the top bar. The session stays in reach beside it. */
export default function DigitalRewardsPanel({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  // The dialog is non-modal so that the rest of the Studio can still be used. That alone would let
  // a click outside dismiss the sheet, so onInteractOutside cancels the default as well. Each
  // height is the viewport less the matching top offset: top-14 is 3.5rem and top-12 is 3rem, so
  // changing one without the other leaves a gap or pushes the bottom off screen.
  const t = useTranslation()
  return (
    <Dialog modal={false} open={isOpen} onOpenChange={onClose}>
      <SideSheetContent
        closeButton={false}
        className="top-14 h-[calc(100dvh-3.5rem)] w-full upright:top-12 upright:h-[calc(100dvh-3rem)] sideways:top-12 sideways:h-[calc(100dvh-3rem)] max-w-105 gap-0 overflow-hidden p-0"
        onInteractOutside={(event) => event.preventDefault()}
      >
        <header className="flex items-center gap-3 border-b p-4">
          <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-brand-gradient text-white">
            <Coins aria-hidden className="size-5" />
          </span>
          <div className="min-w-0 flex-1">
            <div className="flex items-center gap-2">
              <DialogTitle className="text-base">{t('Rally Rewards')}</DialogTitle>
              <Badge variant="success">{t('Live')}</Badge>
            </div>
            <DialogDescription className="text-xs">
              {t('Earn digital rewards for hosting, inviting, and attending')}
            </DialogDescription>
          </div>
          <Button variant="ghost" size="icon" aria-label={t('Close rewards panel')} onClick={onClose}>
            <X aria-hidden />
          </Button>
        </header>
        <RewardsDialogContent />
      </SideSheetContent>
    </Dialog>
  )
}
