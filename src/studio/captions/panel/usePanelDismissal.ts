import { useEffect, useEffectEvent, type RefObject } from 'react'

const LANGUAGE_LIST = '[data-caption-language-picker]'
/** A press on one of these doesn't close the panel: they open it or belong to it. */
const OWN_CONTROLS = `[data-captions-panel-trigger], [data-captions-button], ${LANGUAGE_LIST}`

/**
 * Focuses the panel when it opens, and closes it at Escape or a press outside. After a press
 * outside, the focus stays where the person pressed.
 */
export function usePanelDismissal(
  panel: RefObject<HTMLElement | null>,
  isOpen: boolean,
  onClose: () => void,
): void {
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!isOpen) return undefined
    let opener = document.activeElement
    panel.current?.focus({ preventScroll: true })
    const onPress = ({ target }: Event) => {
      if (!(target instanceof Element) || panel.current?.contains(target) || target.closest(OWN_CONTROLS))
        return
      opener = null
      close()
    }
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !document.querySelector(LANGUAGE_LIST)) close()
    }
    const open = new AbortController()
    const { signal } = open
    document.addEventListener('mousedown', onPress, { signal })
    document.addEventListener('touchstart', onPress, { signal, passive: true })
    document.addEventListener('keydown', onKey, { signal })
    return () => {
      open.abort()
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus()
    }
  }, [panel, isOpen])
}
