import type { QueryClient, QueryKey } from '@tanstack/react-query'
import { type AnyRecord } from '@protocol/fields'
import { statusOf } from '@/lib/api/ApiError'
import { createRequestKeys, sendUnderKey } from '@/lib/api/requestKeys'
import { ensureConsoleSessionToken } from '../access/sessionGuard'
import { consoleApiRequest, FINAL_STATUSES } from './consoleApiRequest'

/** Asks once more, unless the server has refused. */
export const consoleQueryRetry = (failureCount: number, error: unknown): boolean =>
  failureCount < 1 && !FINAL_STATUSES.includes(statusOf(error))

/** What the console's queries have in common. A section that opens shows the cached list at once. */
export const CONSOLE_QUERY_RULES = { retry: consoleQueryRetry, staleTime: 15_000, refetchOnWindowFocus: true }

/** Reads and changes records for the user whom the console shows. */
export function createConsoleClient({
  userId,
  accountId,
  cache,
}: {
  userId: string
  accountId?: string
  cache: QueryClient
}) {
  /** Runs a change and settles when the list under `key` has been read again; also after a failure, which may be partial. */
  async function change<Result>(
    key: QueryKey,
    work: (authToken: string) => Promise<Result>,
  ): Promise<Result> {
    const authToken = await ensureConsoleSessionToken(userId)
    try {
      return await work(authToken)
    } finally {
      await cache.invalidateQueries({ queryKey: key })
    }
  }
  const send = <Answer = AnyRecord>(key: QueryKey, method: string, path: string, body?: unknown) =>
    change(key, (authToken) => consoleApiRequest<Answer>(method, path, body, { authToken, accountId }))
  const creations = createRequestKeys('console')
  return {
    change,
    read: <Answer = AnyRecord>(path: string) =>
      consoleApiRequest<Answer>('GET', path, undefined, { accountId }),
    /** A change that is one request. */
    send,
    /** Creates a record. If the answer is lost, the next press gets that record and no second one. */
    create: (key: QueryKey, path: string, body: object) =>
      sendUnderKey(creations, [path, body], (requestKey) => send(key, 'POST', path, { ...body, requestKey })),
  }
}

export type ConsoleClient = ReturnType<typeof createConsoleClient>
