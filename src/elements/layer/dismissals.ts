import { createLive } from '@/lib/live/Live'

/** The ids of live elements that the person has closed on their own screen. A page has one stage. */
export const dismissedElements = createLive<readonly string[]>([])

export const dismissElement = (id: string): void => dismissedElements.update((ids) => [...ids, id])

/** Shows a closed element again. */
export const restoreElement = (id: string): void =>
  dismissedElements.update((ids) => ids.filter((other) => other !== id))

/** Forgets closed elements that have left the stage, so that they show again when they return. */
export function forgetDismissalsExcept(shownIds: readonly string[]): void {
  for (const id of dismissedElements.get()) if (!shownIds.includes(id)) restoreElement(id)
}
