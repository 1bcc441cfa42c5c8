import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import type { NewSavedSignature, SignatureProfileChange } from '@protocol/contracts/savedSignatures'
import { useAction } from '@/components/actions/useAction'
import { isFinalRefusal, statusOf } from '@/lib/api/ApiError'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { text } from '@/lib/language/text'
import { useTranslation } from '@/lib/language/translate'
import type {
  ContractSignatureProfileClient,
  SignatureProfileAction,
} from '../core/api/createContractSignatureProfileClient'
import { contractErrorCode, contractsError } from '../core/client/errors'
import { describeContractFailure } from '../core/messages/describeContractFailure'

type ChangeFields =
  | NewSavedSignature
  | { label?: string; makeDefault?: boolean; replacementDefaultId?: string }

interface Change {
  action: SignatureProfileAction
  entryId: string | null
  body: SignatureProfileChange
}

const isAccessLost = (error: unknown) => [401, 403].includes(statusOf(error))

function describeChangeFailure(error: unknown): string {
  if (!isFinalRefusal(error)) return text('We could not confirm that change. Retry it safely.')
  const { kind, sentence } = describeContractFailure(error)
  return kind === 'input'
    ? sentence
    : text('Your saved signatures have changed elsewhere. Refresh and try again.')
}

/** After a conflict: the same change on the newest version of the profile. */
async function renew(client: ContractSignatureProfileClient, change: Change): Promise<Change> {
  const { version, operationEpoch } = await client.get()
  if (operationEpoch !== change.body.operationEpoch) throw contractsError('operation_epoch_expired', 410)
  return { ...change, body: { ...change.body, expectedVersion: version } }
}

/** A user's saved signatures and initials, with one request at a time. */
export function useSavedSignatures(client: ContractSignatureProfileClient, userId: string) {
  const t = useTranslation()
  const cache = useQueryClient()
  const queryKey = ['saved-signatures', userId]
  const read = useQuery({ ...ASKED_ONCE, queryKey, queryFn: ({ signal }) => client.get(signal) })
  /** The change that runs, or that may have been stored and can only be repeated. */
  const [pending, setPending] = useState<Change | null>(null)
  const changing = useAction(
    async (change: Change) => {
      const send = (sent: Change) => {
        setPending(sent)
        return client.mutate(sent.action, sent.entryId, sent.body)
      }
      try {
        const stored = await send(change).catch(async (error: unknown) => {
          if (contractErrorCode(error) !== 'profile_version_conflict') throw error
          return send(await renew(client, change))
        })
        cache.setQueryData(queryKey, stored)
        setPending(null)
      } catch (error) {
        if (isFinalRefusal(error)) setPending(null)
        // Whoever may no longer change the profile may not see it either.
        if (isAccessLost(error)) await read.refetch()
        throw new Error(describeChangeFailure(error), { cause: error })
      }
    },
    { showsErrorInPlace: true },
  )
  const { data: profile } = read
  const readFailure = profile
    ? t('We could not refresh your saved signatures. Try again.')
    : t('We could not load your saved signatures. Try refreshing.')
  return {
    profile,
    pending,
    isBusy: read.isFetching || changing.isBusy,
    /** The session may no longer see the profile. */
    isHidden: isAccessLost(read.error),
    error: changing.error || (read.isError ? readFailure : ''),

    /** Returns whether the change is stored. */
    async change(action: SignatureProfileAction, entryId: string | null, fields: ChangeFields) {
      if (!profile || pending) return false
      const { version: expectedVersion, operationEpoch } = profile
      const stamp = { expectedVersion, operationEpoch, requestKey: crypto.randomUUID() }
      return changing.run({ action, entryId, body: { ...fields, ...stamp } })
    },

    /** Repeats the pending change with its key. */
    retry: async () => pending !== null && changing.run(pending),

    /** Reads the profile again. It shows whether a pending change was stored, so that is given up. */
    async refresh() {
      changing.clearError()
      if ((await read.refetch()).isSuccess) setPending(null)
    },
  }
}

export type SavedSignatures = ReturnType<typeof useSavedSignatures>
