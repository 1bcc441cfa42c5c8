import { useEffect } from 'react'
import { useConsoleAccess } from '../access/WorkspaceProvider'
import { frameState, openOverlay } from './frameState'

const isInside = ({ target }: { target: EventTarget | null }, selector: string): boolean =>
  target instanceof Element && target.closest(selector) !== null

const isText = (event: KeyboardEvent): boolean =>
  isInside(event, 'input, textarea, select, [role=combobox], [contenteditable]:not([contenteditable=false])')

/** The letter of a key that is pressed alone and not as text; empty for every other press. */
export function plainKeyOf(event: KeyboardEvent): string {
  return isText(event) || event.ctrlKey || event.metaKey || event.altKey || event.repeat
    ? ''
    : event.key.toLowerCase()
}

/** Ctrl or ⌘ with K opens the command palette, G the quick launch. Text fields, dialogs and menus keep their keys. */
export function useConsoleKeys(): void {
  const { tabAccessUnresolved, canLaunch } = useConsoleAccess()
  useEffect(() => {
    if (tabAccessUnresolved) return undefined
    const onKeyDown = (event: KeyboardEvent) => {
      if (
        event.defaultPrevented ||
        isText(event) ||
        isInside(event, '[role=dialog], [role=alertdialog], [role=menu], [role=listbox]')
      )
        return
      const isCommand = event.ctrlKey || event.metaKey
      const isPaletteKey = isCommand && !event.shiftKey && event.key.toLowerCase() === 'k'
      const { overlay, typedAhead } = frameState.get()
      // The palette may still be loading. It gets these letters when it is there.
      if (overlay === 'palette' && event.key.length === 1 && !isCommand && !event.altKey) {
        event.preventDefault()
        frameState.patch({ typedAhead: typedAhead + event.key })
        return
      }
      const isLaunchKey = canLaunch && plainKeyOf(event) === 'g'
      if (!isPaletteKey && !isLaunchKey) return
      event.preventDefault()
      openOverlay(isPaletteKey ? 'palette' : 'launch')
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [tabAccessUnresolved, canLaunch])
}
