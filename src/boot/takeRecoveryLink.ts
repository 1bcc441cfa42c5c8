import type { MfaRecoveryLink } from '../auth/second-factor/recovery-action/mfaRecoveryLink'
import {
  giveOnce,
  hasToken,
  markDocument,
  readFragment,
  reloadOnNewFragment,
  replaceAddress,
} from './linkSecrets'

const NO_LINK: MfaRecoveryLink = { action: '', token: '', valid: false }

/** Cleans the address and reads the link out of it; null if the secret could not be removed. */
function readRecoveryLink(): MfaRecoveryLink | null {
  const actions = new URLSearchParams(location.search).getAll('action')
  const tokens = readFragment().getAll('token')
  const [action = ''] = actions
  const [token = ''] = tokens
  const isKnownAction = action === 'confirm' || action === 'cancel'
  const query = isKnownAction ? `?action=${action}` : ''

  replaceAddress(`/mfa/recovery${query}`)
  if (location.hash || location.search !== query) return null

  const isValid =
    actions.length === 1 && tokens.length === 1 && isKnownAction && /^[\w-]{20,200}$/.test(token)
  return isValid ? { action, token, valid: true } : NO_LINK
}

function takeRecoveryLink(): void {
  markDocument('__mfaRecoveryDocument')
  reloadOnNewFragment(hasToken)
  let link: MfaRecoveryLink | null = NO_LINK
  try {
    link = readRecoveryLink()
  } catch {
    // The recovery page says that the link cannot be used.
  }
  if (link) giveOnce('__takeMfaRecoveryLink', link, NO_LINK)
}

if (/^\/mfa\/recovery\/?$/i.test(location.pathname)) takeRecoveryLink()
