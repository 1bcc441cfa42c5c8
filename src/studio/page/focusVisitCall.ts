import { wait } from '@/lib/async/wait'
import { service } from '../places/service'
import { isLeaving, type Studio } from '../state/Studio'
import { watch } from '../state/watch'

/** A closing dialog hands the focus back when its motion is over. */
const DIALOG_CLOSE_MS = 250

/**
 * In a clinic visit, the call gets the focus when the first dialog closes, once for each session.
 */
function focusVisitCall(studio: Studio, signal: AbortSignal): void {
  const { panels, media, room } = studio
  let focusedSessionId: string | undefined
  const focusCall = async (hasDialog: boolean) => {
    const hadDialog = Object.keys(panels.get().dialogs).length > 0
    if (hasDialog || !hadDialog || !(await wait(DIALOG_CLOSE_MS, signal))) return
    const { joined, connectionState, error } = media.get()
    const { liveSessionId } = room.get()
    const isCalm = joined && connectionState === 'CONNECTED' && !error && !isLeaving(studio)
    if (
      !isCalm ||
      liveSessionId === focusedSessionId ||
      document.querySelector('[role="dialog"], [role="alertdialog"]')
    )
      return
    focusedSessionId = liveSessionId
    document.querySelector<HTMLElement>('[data-visit-call-focus]')?.focus()
  }
  watch(
    panels,
    ({ dialogs }) => Object.values(dialogs).some(({ isOpen }) => isOpen),
    (hasDialog) => void focusCall(hasDialog),
    signal,
  )
}

export default service(focusVisitCall)
