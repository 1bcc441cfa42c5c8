import { text } from '@/lib/language/translate'

/** Where what was drawn is while the board cannot be shown. To be translated. */
export const describeSavedWork = (): string =>
  window.halvoWhiteboard?.hasUnsentWork()
    ? text('What you drew last is kept on this page, and sent once you have reconnected.')
    : text('Your work is saved on the shared board, so reconnecting reloads it.')
