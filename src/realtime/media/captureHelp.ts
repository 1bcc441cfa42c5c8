import { text } from '@/lib/language/translate'

/**
 * Where a page is offered no camera and no microphone, what to do about it, to translate. However new a browser is, it keeps
 * both from pages without encryption.
 */
export const NO_CAPTURE_HELP =
  globalThis.isSecureContext === false
    ? text(
        'Browsers give camera and microphone to secure pages only. Use the address that begins with https.',
      )
    : text('Open this page in an up-to-date Chrome, Edge, Firefox or Safari.')
