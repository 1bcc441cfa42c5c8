import type { KeyboardEvent } from 'react'

/** One press of Escape that is meant for the step: not held down, not part of typing a character, not yet used. */
export const isPlainEscape = (event: KeyboardEvent): boolean =>
  event.key === 'Escape' && !event.repeat && !event.nativeEvent.isComposing && !event.defaultPrevented
