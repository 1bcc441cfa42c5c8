import { parseJson, recordOf } from '@protocol/fields'
import { getAuthToken } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { countedDoorFetch } from './roomDoor'

export interface TokenRequestOptions {
  signal?: AbortSignal
  /** Asks as a guest even when somebody is signed in. */
  omitAuth?: boolean
}

interface TokenRequest extends TokenRequestOptions {
  /** What the request says; absent and empty values are left out. */
  body: Readonly<Record<string, unknown>> & { readonly channelName: string }
  headers: Readonly<Record<string, string>>
  inCall: boolean
}

export interface TokenReply {
  readonly response: Response
  /** Empty when the server's answer could not be read. */
  readonly reply: Readonly<Record<string, unknown>>
}

const isGiven = ([, value]: readonly [string, unknown]): boolean =>
  value !== undefined && value !== null && value !== ''

export async function postForToken(path: string, request: TokenRequest): Promise<TokenReply> {
  const { signal, omitAuth, body, headers, inCall } = request
  const authToken = omitAuth ? '' : getAuthToken()
  const init = {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      ...(authToken ? { Authorization: `Bearer ${authToken}` } : {}),
      ...headers,
    },
    body: JSON.stringify(Object.fromEntries(Object.entries(body).filter(isGiven))),
    ...(signal ? { signal } : {}),
  }
  const url = `${API_BASE_URL}/agora/rtc-token${path}`
  const response = await countedDoorFetch(url, init, body.channelName, inCall)
  const reply = recordOf(parseJson(await response.text()))
  signal?.throwIfAborted()
  return { response, reply }
}

/** Shows the grant that lets the request in. */
export const grantHeader = (grant: string | null | undefined): Record<string, string> =>
  grant ? { 'X-Halvo-Admission': grant } : {}

/** Why a request brought no answer, as its caller reports it. */
export function messageOr(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
