import { giveOnce, hasToken, readFragment, reloadOnNewFragment, replaceAddress } from './linkSecrets'

/** Takes the token of a password-reset link out of the address before anything else on the page can read it. */
function takeResetLink(): void {
  reloadOnNewFragment(hasToken)
  if (!location.hash) return

  const tokens = readFragment().getAll('token')
  const query = new URLSearchParams(location.search)
  // Tells the page that a link was used, so that a broken one gets the offer of a fresh link.
  if (tokens.length > 0) query.set('link', '1')
  replaceAddress(location.pathname + (String(query) && `?${query}`))

  const [token = ''] = tokens
  if (location.hash || tokens.length !== 1 || !/^[\w-]{43}$/.test(token)) return
  giveOnce<string | undefined>('__takePasswordResetToken', token, undefined)
}

if (/^\/resetpassword\/?$/i.test(location.pathname)) {
  try {
    takeResetLink()
  } catch {
    // Without a reader the page asks for a fresh link.
  }
}
