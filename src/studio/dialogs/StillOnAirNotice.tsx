/*
 * Names the people concerned in a QuestionDialog that has neither a cancelLabel nor an onConfirm,
 * so its single button only closes it.
 */
import { TriangleAlert } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { LAYER_CLASSES } from '@/lib/look/layers'
import type { DialogProps } from '../places/Place'
import { QuestionDialog } from './QuestionDialog'

/** Tells the host whose camera and microphone the start of the webinar did not switch off. */
export default function StillOnAirNotice({ names, ...dialog }: DialogProps & { names: readonly string[] }) {
  // The overlay class and the data attribute are not props that QuestionDialog handles itself;
  // they reach the dialog's content through the props it spreads there.
  const t = useTranslation()
  return (
    <QuestionDialog
      {...dialog}
      data-studio-holds-toasts
      className={LAYER_CLASSES.studioDialog}
      overlayClassName={LAYER_CLASSES.studioDialogOverlay}
      icon={TriangleAlert}
      title={t("We couldn't switch off {names}", { names: names.join(', ') })}
      confirmLabel={t('Got it')}
    >
      {t(
        "Their camera and mic may still reach the room. Remove them from People if they shouldn't be heard.",
      )}
    </QuestionDialog>
  )
}
