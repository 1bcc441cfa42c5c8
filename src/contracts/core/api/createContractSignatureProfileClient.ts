/*
 * Reads and changes a user's saved signatures over HTTP. Both `get` and `mutate` end in `ask`,
 * which checks the session, sends the token, reads a capped body and tests it against the profile
 * shape. The session is checked again around each chunk, so one that ends during the read yields
 * an error instead of a profile.
 */
import { isBase64, SIGNATURE_PROFILE_MAX_BYTES } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import { SIGNATURE_FONTS } from '@protocol/contracts/records'
import {
  type ContractSignatureProfile,
  SAVED_SIGNATURE_KINDS,
  type SignatureProfileChange,
} from '@protocol/contracts/savedSignatures'
import { recordOf } from '@protocol/fields'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { parseJsonBytes, readCappedStream } from '../client/bytes'
import { PRIVATE_REQUEST } from '../client/contractRequest'
import { contractErrorCode, contractsError, readReceipt, refuseUnless } from '../client/errors'
import { type ContractsSession, sessionGuard } from './managerTransport'

const METHODS = { add: 'POST', edit: 'PATCH', delete: 'DELETE' }

export type SignatureProfileAction = keyof typeof METHODS

const isEntryId = (id: unknown): id is string => typeof id === 'string' && /^[a-f0-9]{24}$/.test(id)

const ENTRY = { id: read.passing(isEntryId), kind: read.choice(SAVED_SIGNATURE_KINDS), label: read.anyText() }
const TYPED_ENTRY = read.shape({ ...ENTRY, text: read.anyText(), font: read.choice(SIGNATURE_FONTS) })
const IMAGE_ENTRY = read.shape({
  ...ENTRY,
  mimeType: read.exactly('image/png'),
  image: read.passing(isBase64),
})

/**
 * Entries come in two shapes, told apart by `method`. Anything but "drawn" or "uploaded" is read
 * as typed, so an entry without a method must still bring text and a known font.
 */
function savedEntry(entry: unknown) {
  const { method } = recordOf(entry)
  return method === 'drawn' || method === 'uploaded' ? IMAGE_ENTRY(entry) : TYPED_ENTRY(entry)
}

const PROFILE = read.asReceived<ContractSignatureProfile>(
  read.shape({
    version: read.wholeNumber(0),
    operationEpoch: read.wholeNumber(1),
    entries: read.list(savedEntry),
  }),
)

/** The signatures and initials that a user keeps. Every operation answers the whole profile. */
export function createContractSignatureProfileClient(session: ContractsSession) {
  const { fetchImpl = fetch, apiBase = API_BASE_URL } = session
  const isCurrent = sessionGuard(session)
  // An API base with or without a final slash gives the same address.
  const address = `${apiBase.replace(/\/$/, '')}/users/me/contract-signatures`

  async function ask(
    method: string,
    path: string,
    body: object | undefined,
    signal: AbortSignal | undefined,
  ) {
    // Goes first because it also proves that the token is a non-empty string; without it the
    // header below could read "Bearer null".
    if (!isCurrent()) throw contractsError('session_changed', 401)
    const response = await fetchImpl(address + path, {
      method,
      headers: {
        Authorization: `Bearer ${session.token}`,
        ...(body && { 'Content-Type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
      signal,
      ...PRIVATE_REQUEST,
    })
    if (!response.body) throw contractsError('invalid_response')
    const check = () => {
      if (!isCurrent() || signal?.aborted) throw contractsError('session_changed', 401)
    }
    // The body is parsed before the status is looked at, because a failed answer carries its error
    // code there. A 409 with a code keeps that code and its status; one that is not JSON ends as
    // "invalid_response".
    const answer = parseJsonBytes(
      await readCappedStream(response.body, { cap: SIGNATURE_PROFILE_MAX_BYTES, signal, check }),
    )
    if (!response.ok)
      throw contractsError(contractErrorCode(answer) || 'signatures_unavailable', response.status)
    return readReceipt(PROFILE, answer, 'invalid_response')
  }

  return Object.freeze({
    isCurrent,
    get: (signal?: AbortSignal) => ask('GET', '', undefined, signal),
    /** A change that was made on an older version fails with "profile_version_conflict". */
    async mutate(
      action: SignatureProfileAction,
      entryId: string | null | undefined,
      body: SignatureProfileChange,
      signal?: AbortSignal,
    ) {
      // Checked before the id enters the path. `Object.hasOwn` refuses inherited names such as
      // "toString", and "edit" or "delete" without a 24-character id stops here.
      refuseUnless(
        Object.hasOwn(METHODS, action) && (action === 'add' || isEntryId(entryId)),
        'invalid_request',
      )
      return ask(METHODS[action], action === 'add' ? '/entries' : `/entries/${entryId}`, body, signal)
    },
  })
}

export type ContractSignatureProfileClient = ReturnType<typeof createContractSignatureProfileClient>
