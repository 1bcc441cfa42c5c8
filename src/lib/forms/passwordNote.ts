import { text } from '../language/text'

const PASSWORD = /pass ?wor[dt]|contraseñ|senha|mot de passe/i

/**
 * What people read under a question of a host's that asks for a password, to be translated; empty for any other. The form
 * stands on the platform's own site, so a stranger's "Sign in to your account" would look real.
 */
export const passwordNote = (label: string): string =>
  PASSWORD.test(label.normalize('NFKC'))
    ? text('The host will read this. Never give anybody your password.')
    : ''
