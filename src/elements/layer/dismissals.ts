import { createLive } from '@/lib/live/Live'

/** The ids of live elements that the person has closed on their own screen. A page has one stage. */
export const dismissedElements = createLive<readonly string[]>([])

/** The ids of those that the person has closed to a button, which opens them again. */
export const foldedElements = createLive<readonly string[]>([])

/** An element whose form somebody fills in here, or has sent. */
interface HeldElement {
  id: string
  /** The form was sent, and what has come of it is shown. */
  isSent: boolean
  /** The room takes the form only while the element is on stage. */
  isOnlyForStage?: boolean
}

/** These stay in front, and on this page when the host takes them off, unless they are only for the stage. */
export const heldElements = createLive<readonly HeldElement[]>([])

export const releaseElement = (id: string): void =>
  heldElements.update((held) => held.filter((other) => other.id !== id))

export function dismissElement(id: string): void {
  releaseElement(id)
  dismissedElements.update((ids) => [...ids, id])
}

/** Shows a closed element again. */
export const restoreElement = (id: string): void =>
  dismissedElements.update((ids) => ids.filter((other) => other !== id))

/** Forgets closed elements that have left the stage, so that they show again when they return. */
export function forgetDismissalsExcept(shownIds: readonly string[]): void {
  for (const id of dismissedElements.get()) if (!shownIds.includes(id)) restoreElement(id)
}
