import { queryOptions } from '@tanstack/react-query'
import type { AnyRecord } from '@protocol/fields'
import { unwrapRecord } from '@/lib/api/answers'
import { text } from '@/lib/language/translate'
import { consoleApiRequest } from './consoleApiRequest'
import { CONSOLE_QUERY_RULES, type ConsoleClient } from './consoleClient'

/** The workspace: its owner's, and the same for every member of the team. */
export interface WorkspaceAccount {
  readonly id: string
  readonly company_name?: string
  readonly owner_name?: string
  /** The owner's sign-in address. */
  readonly owner_email?: string
  /** Where the owner would rather be written to. */
  readonly contact_email?: string
  readonly phone?: string
  readonly timezone?: string
  readonly timezoneExplicit?: boolean
  readonly locale?: string
  /** The workspace is an agency, and the user may manage it. */
  readonly opensAgencyPortal?: boolean
  readonly [field: string]: unknown
}

/** The account in the query cache; the interface language follows this entry. */
export const ACCOUNT_QUERY = queryOptions({
  ...CONSOLE_QUERY_RULES,
  queryKey: ['account'],
  async queryFn() {
    const account = unwrapRecord<WorkspaceAccount>(await consoleApiRequest('GET', '/team/account'))
    if (!account) throw new Error(text("Couldn't load your workspace"))
    return account
  },
})

/** Saves the changed fields of the account. */
export const saveAccount = (client: ConsoleClient, changes: AnyRecord) =>
  client.send<{ data?: WorkspaceAccount }>(ACCOUNT_QUERY.queryKey, 'PUT', '/team/account', changes)
