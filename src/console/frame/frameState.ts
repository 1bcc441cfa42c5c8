import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'

/** What can lie over the console; one at a time. */
export type ConsoleOverlay = 'palette' | 'launch' | 'navigation' | 'rooms'

export type ConsoleToastKind = 'success' | 'info' | 'warn' | 'error'

interface FrameState {
  overlay: ConsoleOverlay | null
  /** What the user has typed while the palette was still loading. */
  typedAhead: string
  isSidebarCollapsed: boolean
  isActivityOpen: boolean
  toast: { message: string; kind: ConsoleToastKind } | null
}

const AT_REST: FrameState = {
  overlay: null,
  typedAhead: '',
  isSidebarCollapsed: false,
  isActivityOpen: false,
  toast: null,
}

/** What is open in the console's frame. */
export const frameState = createLiveRecord(AT_REST)

/** The next visit to the console starts with everything closed. */
export const resetFrame = (): void => frameState.set(AT_REST)

let opener: Element | null = null

/** Opens the palette, the quick launch or a phone sheet, in place of whichever is open. */
export function openOverlay(overlay: ConsoleOverlay): void {
  if (!frameState.get().overlay) opener = document.activeElement
  frameState.patch({ overlay, typedAhead: '' })
}

/** An overlay's `onCloseAutoFocus`: the focus goes back to where it was, unless another overlay has taken over. */
export function focusOpener(event: Event): void {
  event.preventDefault()
  if (!frameState.get().overlay && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
}

export const closeOverlay = (): void => frameState.patch({ overlay: null })

/** Shows the console's own short notice, already translated, in place of an earlier one. */
export const showConsoleToast = (message: string, kind: ConsoleToastKind = 'success'): void =>
  frameState.patch({ toast: { message, kind } })

/** The properties of the `Dialog` that is this overlay. */
export function useOverlayDialog(name: ConsoleOverlay) {
  const open = useLive(frameState, ({ overlay }) => overlay === name)
  const onOpenChange = (isOpen: boolean) => {
    if (!isOpen && frameState.get().overlay === name) closeOverlay()
  }
  return { open, onOpenChange }
}
