import { useEffect, useEffectEvent } from 'react'
import { DIALOG_OVERLAY_CLASSES } from '@/components/ui/dialogClasses'
import { Spinner } from '@/components/ui/Spinner'
import { translate } from '@/lib/language/translate'
import { forgetFailedPages } from '@/lib/lazy/lazyPage'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { toast } from '@/lib/toasts/toast'

/** Stands in for an editor whose code is on its way. The page under it stays usable. */
export function EditorPending() {
  return (
    <div
      className={cn(
        LAYER_CLASSES.dialog,
        DIALOG_OVERLAY_CLASSES,
        'pointer-events-none grid place-items-center text-white',
      )}
    >
      <Spinner className="size-6" />
    </div>
  )
}

/** Says that an editor could not be shown, and closes it so that it can be opened again. */
export function EditorFailed({ onClose }: { onClose: () => void }) {
  const giveUp = useEffectEvent(() => {
    toast.error(translate('The editor couldn’t open. Please try again.'), { id: 'element-editor' })
    forgetFailedPages()
    onClose()
  })
  useEffect(() => giveUp(), [])
  return null
}
