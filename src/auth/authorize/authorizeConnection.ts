import { textOf } from '@protocol/fields'
import { requestReply } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import { getAuthToken } from '@/lib/session/tokenStore'
import { appParams } from '@/lib/settings/appParams'

export interface AuthorizeState {
  readonly status: 'loading' | 'needs-login' | 'error'
  readonly message: string
}

export const CONNECTING: AuthorizeState = {
  status: 'loading',
  message: text('Connecting Zapier to Halvo...'),
}

const AUTHORIZING: AuthorizeState = { status: 'loading', message: text('Authorizing Zapier...') }

const fault = (message: string): AuthorizeState => ({ status: 'error', message })

/** What the automation service asks for, in the order in which it is passed on. */
export function readOAuthFields(search: string) {
  const query = new URLSearchParams(search)
  const read = (name: string) => query.get(name) ?? ''
  return {
    client_id: read('client_id'),
    redirect_uri: read('redirect_uri'),
    response_type: query.get('response_type') ?? 'code',
    state: read('state'),
    scope: read('scope'),
  }
}

export type OAuthFields = ReturnType<typeof readOAuthFields>

/**
 * A complete http or https address; null for any other. The page has this user's session, so a
 * script address would run with their rights.
 */
function readRedirect(address: unknown): string | null {
  const url = typeof address === 'string' ? parseUrl(address) : null
  return isWebUrl(url) ? url.href : null
}

async function askForRedirect(fields: OAuthFields, token: string): Promise<string | AuthorizeState> {
  const { status, body } = await requestReply('/oauth/authorize', {
    base: appParams.authSessionApiUrl,
    method: 'POST',
    body: fields,
    token,
    unreachableText: text('We couldn’t reach the server. Check your connection and try again.'),
  })
  const { redirectUrl, message } = body ?? {}
  const redirect = status < 300 ? readRedirect(redirectUrl) : null
  if (redirect) return redirect
  return fault(textOf(message) || text('Halvo could not authorize this Zapier connection.'))
}

/** Forwards the request with the user's session. The answer is the address to go back to, or what to show instead. */
export async function authorizeConnection(
  fields: OAuthFields,
  show: (state: AuthorizeState) => void,
): Promise<string | null> {
  const token = getAuthToken()
  if (!token) {
    show({
      status: 'needs-login',
      message: text('Sign in to Halvo in this browser, then refresh this Zapier connection page.'),
    })
    return null
  }
  if (!fields.client_id || !fields.redirect_uri) {
    show(fault(text('Zapier did not include the required OAuth fields.')))
    return null
  }
  show(AUTHORIZING)
  const answer = await askForRedirect(fields, token).catch((error: unknown) =>
    fault((error instanceof Error && error.message) || text('Zapier authorization failed.')),
  )
  if (typeof answer === 'string') return answer
  show(answer)
  return null
}
