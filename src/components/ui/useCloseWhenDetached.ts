import { useEffect } from 'react'

const POSITIONING_WRAPPER = '[data-radix-popper-content-wrapper]'

/**
 * Closes a menu whose trigger has scrolled out of view or left the page. The positioning engine only hides such a
 * menu, and it would go on holding the keyboard unseen. Escape is what the menu itself understands as "close".
 */
export function useCloseWhenDetached(content: HTMLElement | null): void {
  useEffect(() => {
    const wrapper = content?.closest<HTMLElement>(POSITIONING_WRAPPER)
    if (!content || !wrapper) return
    const closeWhenHidden = () => {
      if (wrapper.style.visibility !== 'hidden') return
      content.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
    }
    const observer = new MutationObserver(closeWhenHidden)
    observer.observe(wrapper, { attributes: true, attributeFilter: ['style'] })
    closeWhenHidden()
    return () => observer.disconnect()
  }, [content])
}
