import { createLive } from '@/lib/live/Live'

/** The ids of live elements that the person has closed on their own screen. A page has one stage. */
export const dismissedElements = createLive<readonly string[]>([])

/** The ids of elements whose form somebody fills in here. They stay on this page when the host takes them off. */
export const heldElements = createLive<readonly string[]>([])

export const releaseElement = (id: string): void =>
  heldElements.update((ids) => ids.filter((other) => other !== id))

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
