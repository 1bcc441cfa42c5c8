import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractsError, throwIfAborted } from '../../core/client/errors'

/** The most that the service lists, or answers about, in one request. */
export const PAGE_SIZE = 50

/** One item for each id. A later one replaces the earlier and takes its place. */
export const onePerId = <Item extends { id: string }>(items: readonly Item[]): Item[] => [
  ...new Map(items.map((item) => [item.id, item])).values(),
]

/** Reads a list to its end. A repeated cursor would loop for ever, so it fails the read. */
export async function readAllPages<Item, Cursor>(
  readPage: (cursor: Cursor | undefined) => Promise<{ items: readonly Item[]; nextCursor: Cursor | null }>,
  signal?: AbortSignal,
): Promise<Item[]> {
  const items: Item[] = []
  const seen = new Set<Cursor>()
  for (let cursor: Cursor | undefined; ;) {
    const page = await readPage(cursor)
    throwIfAborted(signal)
    items.push(...page.items)
    if (page.nextCursor === null) return items
    if (seen.has(page.nextCursor)) throw contractsError('invalid_library_receipt')
    seen.add(page.nextCursor)
    cursor = page.nextCursor
  }
}

/** All saved templates and unsent drafts of the account. */
export const readAllTemplates = (api: ContractManagerApi, signal: AbortSignal) =>
  readAllPages((cursor?: string) => api.listTemplates({ limit: PAGE_SIZE, cursor }, { signal }), signal).then(
    onePerId,
  )

/** All sent copies of the account. */
export const readAllCopies = (api: ContractManagerApi, signal: AbortSignal) =>
  readAllPages((cursor?: string) => api.listCopies({ limit: PAGE_SIZE, cursor }, { signal }), signal).then(
    onePerId,
  )
