/** Reading the copies of a launch, for those who run the room. */
import { isLiveContractGroupId } from '@protocol/contracts/live'
import type { ContractCopy, ContractSignatureRecord, ContractTeamCopy } from '@protocol/contracts/records'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import type { ContractLiveSession } from './liveSession'

export type SessionIds = Pick<ContractLiveSession, 'roomId' | 'sessionId'>

/** The service answers about this many copies in one request. */
const COPIES_A_REQUEST = 50

/** The person that a copy was made for. */
export const launchParticipantOf = ({ recipients, participantRoleId }: ContractTeamCopy) =>
  recipients.find(({ roleId }) => roleId === participantRoleId) ?? recipients[0]

const nameOf = (copy: ContractTeamCopy) => launchParticipantOf(copy)?.name ?? ''

/** The copies of one launch, by their participants' names. */
export const copiesOfLaunch = <Copy extends ContractTeamCopy>(copies: readonly Copy[], groupId: string) =>
  copies
    .filter((copy) => copy.groupId === groupId)
    .toSorted((one, other) => nameOf(one).localeCompare(nameOf(other)))

/** Differs whenever the document of a copy looks different: another revision, or one more signature. */
export const editionOf = ({ id, revision, recipients }: ContractTeamCopy) =>
  [id, revision, ...recipients.flatMap(({ signed, roleId }) => (signed ? [roleId] : [])).toSorted()].join(' ')

/** Every copy that the workspace has sent from a session. */
export async function listSessionCopies(
  api: Pick<ContractManagerApi, 'listCopies'>,
  { roomId, sessionId }: SessionIds,
  signal: AbortSignal,
): Promise<ContractCopy[]> {
  const copies: ContractCopy[] = []
  let cursor: string | null = null
  do {
    const page = await api.listCopies({ roomId, sessionId, limit: COPIES_A_REQUEST, cursor }, { signal })
    copies.push(...page.items)
    cursor = page.nextCursor
  } while (cursor)
  return copies.filter(({ sourceContext: from }) => from?.roomId === roomId && from.sessionId === sessionId)
}

/** What the workspace has launched in a session, and all copies that it has sent there; ids ascend. */
export async function listLaunches(api: ContractManagerApi, session: SessionIds, signal: AbortSignal) {
  const listed = await listSessionCopies(api, session, signal)
  const copies = listed.toSorted((one, other) => (one.id < other.id ? -1 : 1))
  const launched = copies.filter(({ groupId }) => isLiveContractGroupId(groupId))
  return {
    copyIds: copies.map(({ id }) => id),
    groupIds: launched.map(({ groupId }) => groupId),
    newest: launched.at(-1),
  }
}

/** Asks about many copies, one request after the other. */
export async function askInSlices<Answer>(
  copyIds: readonly string[],
  ask: (slice: string[]) => Promise<Answer[]>,
): Promise<Answer[]> {
  const answers: Answer[] = []
  for (let start = 0; start < copyIds.length; start += COPIES_A_REQUEST)
    answers.push(...(await ask(copyIds.slice(start, start + COPIES_A_REQUEST))))
  return answers
}

/** The pictures of the drawn signatures, by digest. One that cannot be read is left out. */
export async function readSignatureImages(
  signatures: readonly ContractSignatureRecord[],
  known: Readonly<Record<string, Blob>> | undefined,
  read: (sha256: string) => Promise<Blob>,
): Promise<Record<string, Blob>> {
  const digests = signatures
    .flatMap(({ values }) => Object.values(values))
    .flatMap((value) => (typeof value === 'object' && value?.method === 'drawn' ? [value.sha256] : []))
  const results = await Promise.allSettled(
    Array.from(
      new Set(digests),
      async (digest) => [digest, known?.[digest] ?? (await read(digest))] as const,
    ),
  )
  return Object.fromEntries(
    results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : [])),
  )
}
