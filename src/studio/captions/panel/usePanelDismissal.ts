import { useEffect, useEffectEvent, type RefObject } from 'react'

const LANGUAGE_LIST = '[data-caption-language-picker]'
/** What opens the panel, or belongs to it, decides by itself what a press does. */
const OWN_CONTROLS = `[data-captions-panel-trigger], [data-captions-button], ${LANGUAGE_LIST}`

/** Focuses an open panel, and closes it at Escape or a press outside. Only such a press keeps the focus from going back. */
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
