import { discardBody } from '../client/bytes'
import { type ContractTransport, PRIVATE_REQUEST } from '../client/contractRequest'
import { contractsUnavailableError } from '../client/errors'
import { type ContractsConnection, resolveContractsUrl, ROSTER_PATH } from './resolveContractsUrl'
import { shareReads } from './shareReads'

/** Binds an API object to one user. */
export interface ContractsSession extends ContractsConnection {
  /** Read for each request: the user may have signed in again. */
  readonly token: string | null | undefined
  /** True while the same user is signed in, and may still use contracts. */
  isCurrent: () => boolean
}

/** The guard of a session: only a plain `true` counts. */
export const sessionGuard = (session: ContractsSession) => (): boolean =>
  typeof session.token === 'string' &&
  session.token !== '' &&
  typeof session.isCurrent === 'function' &&
  Object.is(session.isCurrent(), true)

/** Matched against the method, a space and the path. */
const MANAGING = [
  /^\w+ \/api\/contracts-v1\/(availability|templates|copies|documents|folders)([/?]|$)/,
  /^POST \/api\/contracts-v1\/host-sign\/eligibility$/,
  /^GET \/api\/contracts-v1\/host-sign\/team-copies\?/,
]
const SENDING = [
  /^\w+ \/api\/contracts-v1\/(availability|templates|send|send-group|recipients|email-drafts)([/?]|$)/,
  /^GET \/api\/contracts-v1\/senders$/,
  /^POST \/api\/contracts-v1\/attachments$/,
]
const LIBRARY_PAGE = '/api/contracts-v1/copies?'

function isAdmitted(method: string, path: string, isSending: boolean): boolean {
  if (isSending && method === 'GET' && ROSTER_PATH.test(path)) return true
  return (isSending ? SENDING : MANAGING).some((pattern) => pattern.test(`${method} ${path}`))
}

function sharingKey(path: string, accept = ''): string {
  const query = new URLSearchParams(path.slice(LIBRARY_PAGE.length))
  query.sort()
  return `${query.toString()}\n${accept}`
}

/** Sends the session token to the paths of a manager, or of a sender, and drops answers that outlive the session. */
export function createContractManagerTransport(session: ContractsSession, { sending = false } = {}) {
  const { apiBase, fetchImpl = fetch } = session
  const current = sessionGuard(session)
  const share = shareReads()

  const transport: ContractTransport = async (path, init) => {
    const { method = 'GET', body, signal } = init
    if (!current() || !isAdmitted(method, path, sending)) throw contractsUnavailableError()
    const address = resolveContractsUrl(path, apiBase)
    const headers = { ...init.headers, Authorization: `Bearer ${session.token}` }
    const send = (until?: AbortSignal) =>
      fetchImpl(address, { ...init, headers, signal: until, ...PRIVATE_REQUEST })
    const isLibraryRead = method === 'GET' && !body && path.startsWith(LIBRARY_PAGE)
    const response = await (isLibraryRead
      ? share(sharingKey(path, init.headers?.Accept), send, signal)
      : send(signal))
    if (current()) return response
    discardBody(response)
    throw contractsUnavailableError()
  }
  return { current, transport }
}

/** The same operations, except that a result which is ready after the session has ended is refused. */
export function guardContractsApi<Api extends Record<string, (...values: never[]) => unknown>>(
  api: Api,
  current: () => boolean,
): Api {
  const guard =
    (operation: (...values: never[]) => unknown) =>
    async (...values: never[]) => {
      const result = await operation(...values)
      if (!current()) throw contractsUnavailableError()
      return result
    }
  return Object.fromEntries(
    Object.entries(api).map(([name, operation]) => [
      name,
      name === 'isAvailable' ? operation : guard(operation),
    ]),
  ) as Api
}
