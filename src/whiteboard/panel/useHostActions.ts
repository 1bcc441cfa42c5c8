/*
 * Gives the host's page its two actions, clearing and exporting, and reports the outcome of both
 * in a toast. Clearing goes through a question: `askToClear` shows it, and its button runs
 * `clear`. The open question is kept in a ref that both share with the cleanup on unmount.
 */
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { showToast, type ToastHandle, toast } from '@/lib/toasts/toast'
import type { WhiteboardSession } from '../WhiteboardSession'

const QUESTION_MS = 12_000

const report = (title: string, description: string, variant?: 'destructive') =>
  void toast(title, { description, variant, duration: 4_000 })

/** Clears the board after a confirmation, and exports it as a picture. */
export function useHostActions(session: WhiteboardSession) {
  const t = useTranslation()
  const [isExporting, setIsExporting] = useState(false)
  const question = useRef<ToastHandle | null>(null)
  const clearButtonRef = useRef<HTMLButtonElement>(null)
  // Takes the question away with the panel, so that nobody confirms it after leaving.
  useEffect(() => () => question.current?.dismiss(), [])

  function clear() {
    question.current?.dismiss()
    // The pressed button goes away with the question, so the focus moves back to the toolbar.
    clearButtonRef.current?.focus()
    if (session.clearWhiteboard()) report(t('Whiteboard cleared'), t('The shared canvas is blank again.'))
    else
      report(
        t('Whiteboard could not be cleared'),
        t('Try again after the board finishes connecting.'),
        'destructive',
      )
  }

  function askToClear() {
    if (question.current) return
    const shown = showToast({
      title: t('Are you sure you want to do this?'),
      description: t('This clears the shared whiteboard canvas for everyone in the room.'),
      action: { label: t('Clear'), onClick: clear },
      duration: QUESTION_MS,
      // Empties the ref; otherwise the check at the top would block later questions.
      onDismiss: () => (question.current = null),
    })
    // A handle with the id `deduped` is not kept, so the ref stays empty and a later press can ask
    // again.
    if (shown.id !== 'deduped') question.current = shown
  }

  async function exportImage() {
    setIsExporting(true)
    const image = await session.exportWhiteboardImage()
    // Reset before the image is checked, so the button is usable again after a missing image too.
    setIsExporting(false)
    if (!image)
      return report(
        t('Export not ready'),
        t('Wait for the board to finish connecting, then try again.'),
        'destructive',
      )
    downloadBlob(image, `whiteboard-${Date.now()}.png`)
    report(t('Whiteboard exported'), t('Saved the current board as a PNG image.'))
  }

  return { clearButtonRef, askToClear, isExporting, exportImage: () => void exportImage() }
}
