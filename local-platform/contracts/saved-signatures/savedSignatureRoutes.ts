import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isIdempotencyKey } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type { Platform } from '../../platform'
import { readSent, refuseUnless } from '../refusals'
import { paramOf } from '../requests'
import {
  addEntry,
  deleteEntry,
  editEntry,
  OPERATION_EPOCH,
  type Profile,
  PROFILES,
  readProfile,
  showProfile,
} from './signatureProfiles'

const PATH = '/users/me/contract-signatures'
const REMEMBERED_KEYS = 50

const CHANGE = read.shape({
  expectedVersion: read.wholeNumber(0),
  operationEpoch: read.wholeNumber(1),
  requestKey: read.passing(isIdempotencyKey),
})

/** The signatures and initials that a user keeps. Every answer is the whole profile. */
export function savedSignatureRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, records } = platform

  const changing =
    (change: (profile: Profile, entryId: string, sent: unknown) => Profile) => (request: FastifyRequest) => {
      const ownerId = callers.need(request).user.id
      const { expectedVersion, operationEpoch, requestKey } = readSent(CHANGE, request.body)
      const profile = readProfile(platform, ownerId)
      // A repeat keeps its key, but may name a newer version than the first try did.
      if (profile.requestKeys.includes(requestKey)) return showProfile(profile)
      refuseUnless(operationEpoch === OPERATION_EPOCH, 'operation_epoch_expired')
      refuseUnless(expectedVersion === profile.version, 'profile_version_conflict')
      const changed = {
        ...change(profile, paramOf(request, 'id') || records.nextId(), request.body),
        version: profile.version + 1,
        requestKeys: [...profile.requestKeys, requestKey].slice(-REMEMBERED_KEYS),
      }
      const profiles = records.of(PROFILES)
      return showProfile(
        profile.id ? profiles.update(profile.id, changed) : profiles.create({ ...changed, ownerId }),
      )
    }

  api.get(PATH, (request) => showProfile(readProfile(platform, callers.need(request).user.id)))
  api.post(`${PATH}/entries`, changing(addEntry))
  api.patch(`${PATH}/entries/:id`, changing(editEntry))
  api.delete(`${PATH}/entries/:id`, changing(deleteEntry))
}
