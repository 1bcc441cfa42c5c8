import { text } from '@/lib/language/translate'

/** Says where the drawings are while the board can't be shown. To be translated. */
export const describeSavedWork = (): string =>
  window.halvoWhiteboard?.hasUnsentWork()
    ? text('What you drew last is kept on this page, and sent once you have reconnected.')
    : text('Your work is saved on the shared board, so reconnecting reloads it.')
