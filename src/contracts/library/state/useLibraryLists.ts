import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { ContractCopy, HostSignEligibility } from '@protocol/contracts/records'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { PAGE_SIZE, readAllCopies, readAllTemplates } from './readAllPages'

/** Outside a live room nobody tells the page of a signature. */
const QUIET_REFRESH_MS = 30_000

const NOT_READ = { records: [], copies: [] }
const NONE_TO_SIGN: ReadonlyMap<string, HostSignEligibility> = new Map()

/** Which copies wait for this user's signature. Without an answer none is offered. */
async function readEligibility(
  api: ContractManagerApi,
  copies: readonly ContractCopy[],
  signal: AbortSignal,
) {
  const ids = copies
    .filter(({ status }) => status === 'sent' || status === 'partially_signed')
    .map(({ id }) => id)
  const answers: HostSignEligibility[] = []
  for (let from = 0; from < ids.length && !signal.aborted; from += PAGE_SIZE) {
    const asked = ids.slice(from, from + PAGE_SIZE)
    answers.push(...(await api.getHostSignEligibilities(asked, { signal }).catch(() => [])))
  }
  return new Map(answers.map((answer) => [answer.copyId, answer]))
}

export interface LibrarySource {
  api: ContractManagerApi
  /** Tells the lists of one workspace from those of the next. */
  id: string
}

export const libraryKey = ({ id }: LibrarySource) => ['contract-library', id]
export const libraryCopiesKey = ({ id }: LibrarySource) => ['contract-library-copies', id]

/** One account's templates and sent copies. The copies are also read by themselves: quietly, and more often. */
export function useLibraryLists(source: LibrarySource) {
  const { api } = source
  const all = useQuery({
    ...ASKED_ONCE,
    queryKey: libraryKey(source),
    queryFn: async ({ signal }) => ({
      records: await readAllTemplates(api, signal),
      copies: await readAllCopies(api, signal),
    }),
  })
  const outcome = all.isError ? 'failed' : 'confirmed'
  const read = all.isFetching ? 'loading' : outcome
  const { data: copies = NOT_READ.copies, dataUpdatedAt } = useQuery({
    ...ASKED_ONCE,
    // Begins anew with each full read, so that no older answer takes its place.
    queryKey: [...libraryCopiesKey(source), all.dataUpdatedAt],
    queryFn: ({ signal }) => readAllCopies(api, signal),
    initialData: all.data?.copies,
    enabled: read === 'confirmed',
    refetchOnMount: false,
    refetchInterval: QUIET_REFRESH_MS,
    refetchOnWindowFocus: 'always',
  })
  const { data: hostSignEligibility = NONE_TO_SIGN } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-library-eligibility', source.id, dataUpdatedAt],
    queryFn: ({ signal }) => readEligibility(api, copies, signal),
    enabled: all.data !== undefined,
    placeholderData: keepPreviousData,
  })
  return {
    /** How the last full read went. While one runs, or if it fails, the lists keep their content. */
    read,
    /** Whether there has been a full read. Before, nobody knows what the lists hold. */
    isKnown: all.data !== undefined,
    records: all.data?.records ?? NOT_READ.records,
    copies,
    hostSignEligibility,
  } as const
}

export type LibraryLists = ReturnType<typeof useLibraryLists>
