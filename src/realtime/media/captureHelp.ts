import { text } from '@/lib/language/translate'

/**
 * What to do when the browser offers the page no camera and no microphone, as a sentence to
 * translate. Every browser refuses both to pages without encryption.
 */
export const NO_CAPTURE_HELP =
  globalThis.isSecureContext === false
    ? text(
        'Browsers give camera and microphone to secure pages only. Use the address that begins with https.',
      )
    : text('Open this page in an up-to-date Chrome, Edge, Firefox or Safari.')
