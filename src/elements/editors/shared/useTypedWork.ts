import { type InputEvent, useState } from 'react'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'

/** Only typed text counts as unsaved work, not a search or a switch. */
const isText = (target: EventTarget): boolean =>
  target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && target.type === 'text')

/**
 * Asks before text is lost that a host has typed in an editor. Set `noteInput` on the box with the
 * fields, and go out by `leave`.
 */
export function useTypedWork() {
  const [hasTyped, setHasTyped] = useState(false)
  const leave = useUnsavedWork(hasTyped)
  return { leave, noteInput: ({ target }: InputEvent) => setHasTyped(hasTyped || isText(target)) }
}
