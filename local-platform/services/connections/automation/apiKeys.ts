/*
 * Makes, lists and deletes the API keys of a workspace. The full key exists only while it is being
 * made: it goes out in that one answer, and the record keeps a digest to find it by and a prefix
 * to recognise it by. Whether a key works is not stored but worked out from its maker's present
 * account, so a key can stop working without any change to its record.
 */
import type { FastifyInstance } from 'fastify'
import { cutText } from '@protocol/fields'
import type { ApiKey } from '@protocol/webhooks'
import { bodyOf, type IdRequest } from '../../../ground/http/fields'
import { inPieces, listInPieces } from '../../../ground/inPieces'
import { digestOf, newSecret } from '../../../ground/oneTimeSecrets'
import { notFound } from '../../../ground/refusal'
import { MADE_BY_HAND, recordKind, type Stored } from '../../../ground/storage/records'
import type { Platform } from '../../../platform'
import { WEBHOOKS } from '../../webhooks/outboundWebhooks'
import { findIntegratedAccount, needIntegratedAccount } from '../integrators'
import { tellOfConnection } from '../tellOfConnection'

interface StoredKey extends Pick<ApiKey, 'name' | 'prefix'> {
  digest: string
  /** Who made it. */
  userId: string
  /** The key of the request that made it. */
  requestKey?: string
}

export const API_KEYS = recordKind<StoredKey>('api-key', ['digest', 'userId', 'requestKey'], MADE_BY_HAND)

const LONGEST_NAME = 80
/**
 * Enough for "hvk_" and the first six characters of the secret.
 */
const SHOWN_CHARACTERS = 10
/**
 * The size of the pieces in which the list is prepared, not a limit on how many keys are returned.
 */
const SHOWN_AT_ONCE = 100

/** A key ends with its maker's right. */
export const isKeyWorking = (platform: Platform, { userId, ownerId }: Stored<StoredKey>): boolean =>
  findIntegratedAccount(platform, userId) === ownerId

/**
 * Picks the fields one by one, so that the digest, the maker's id and the request key stay out of
 * the answer.
 */
function showKey(platform: Platform, key: Stored<StoredKey>): ApiKey {
  const { id, name, prefix, createdAt } = key
  return { id, name, prefix, createdAt, isWorking: isKeyWorking(platform, key) }
}

/** The keys by which a workspace's own programs reach the automation API. Only their digests are kept. */
export function apiKeyRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers } = platform
  const keys = records.of(API_KEYS)

  api.get('/api-keys', async (request) => {
    const ownerId = needIntegratedAccount(platform, request)
    const own = await listInPieces(keys, { ownerId }, { descending: true })
    const data = await inPieces(own, SHOWN_AT_ONCE, (some) => some.map((key) => showKey(platform, key)))
    return { success: true, data }
  })

  api.post('/api-keys', (request, reply) => {
    const ownerId = needIntegratedAccount(platform, request)
    const name = cutText(bodyOf(request).needText('name', 'Give the key a name.'), LONGEST_NAME)
    const key = `hvk_${newSecret()}`
    const marks = { digest: digestOf(key), prefix: key.slice(0, SHOWN_CHARACTERS) }
    const { user } = callers.need(request)
    // An empty request key becomes undefined and skips the removal below. With a request key,
    // asking again replaces the first key, so one request never leaves two behind.
    const requestKey = bodyOf(request).text('requestKey') || undefined
    // The answer to the first request was lost, and with it the key.
    if (requestKey) keys.removeWhere({ ownerId, requestKey })
    const stored = keys.create({ ...marks, name, ownerId, userId: user.id, requestKey })
    tellOfConnection(platform, ownerId, user, 'made an API key')
    // The body carries the key itself, which must not stay in a cache.
    void reply.header('Cache-Control', 'no-store')
    return { success: true, data: { ...showKey(platform, stored), key } }
  })

  api.delete('/api-keys/:id', (request: IdRequest) => {
    // Searching with the owner as well makes another workspace's key look the same as one that
    // doesn't exist.
    const key = keys.find({ id: request.params.id, ownerId: needIntegratedAccount(platform, request) })
    if (!key) throw notFound()
    // Hooks made with the key go with it, in one transaction, so none is left that belongs to a
    // deleted key.
    records.transaction(() => {
      keys.remove(key.id)
      records.of(WEBHOOKS).removeWhere({ accessId: key.id })
    })
    return { success: true }
  })
}
