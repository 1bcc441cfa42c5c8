/*
 * Keeps the outside addresses to which a workspace streams, and answers the requests that list,
 * add, change and remove them. Each of these requests first needs the studio.manageSession
 * permission, and a change or removal also needs a record of the caller's own account that
 * mayChange allows. For additions and changes, readDestination merges the body with what is
 * stored, and announce then publishes an event and answers with the view that show makes.
 * Converters looks up the same records when a room goes live.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { choiceOf, cutText } from '@protocol/fields'
import { hasTeamPermission } from '@protocol/teamRoles'
import { text } from '@/lib/language/text'
import { type Caller, isOwnRecord, isRoomScoped } from '../../accounts/users/callers'
import { bodyOf, type Fields, type IdRequest } from '../../ground/http/fields'
import { badRequest, forbidden, notFound } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { needPermission } from '../../workspace/rooms/roomAccess'

/** A place to which a workspace streams. Its key is stored encrypted, and no answer contains it. */
export interface StreamingDestination {
  provider: string
  label: string
  rtmpUrl: string
  /**
   * Converters runs a saved destination only if this is true and hiddenKey is set. Otherwise the
   * start reports it among the unavailable ones.
   */
  enabled: boolean
  hiddenKey: string
  createdBy?: string
}

export const STREAMING_DESTINATIONS = recordKind<StreamingDestination>('streaming-destination', [])

const PATH = '/streaming/destinations'
const PROVIDERS = ['youtube', 'facebook', 'twitch', 'x', 'linkedin']
/**
 * Counted over the whole account, so colleagues share the hundred. Changing an existing one isn't
 * limited.
 */
const MAX_DESTINATIONS = 100

/** Shown next to every outside destination. */
export const REHEARSAL_NOTICE = text('Rehearsal only: this installation sends nothing to outside servers.')

export const isRtmpAddress = (address: string) => /^rtmps?:\/\/\S{1,2000}$/i.test(address)

/**
 * All rooms share the workspace's destinations. Moderators and colleagues of single rooms may use them,
 * but only change their own.
 */
const mayChange = (caller: Caller, destination: Stored<StreamingDestination>) =>
  isOwnRecord(caller, destination) ||
  (hasTeamPermission(caller.role, 'settings.edit') && !isRoomScoped(caller))

const show = ({ id, provider, label, rtmpUrl, enabled, hiddenKey }: Stored<StreamingDestination>) => ({
  id,
  provider,
  label,
  rtmpUrl,
  enabled,
  hasStreamKey: hiddenKey !== '',
})

/**
 * Fields that a request doesn't contain stay unchanged. A new address needs its key again, so that
 * no other server gets the old one.
 */
function readDestination(
  { seals }: Platform,
  body: Fields,
  before?: StreamingDestination,
): StreamingDestination {
  // A blank field counts as missing here, so a change can replace the provider, address or label
  // but not clear them.
  const provider = choiceOf(body.text('provider') || before?.provider, PROVIDERS, 'custom')
  const rtmpUrl = body.text('rtmpUrl').trim() || before?.rtmpUrl || ''
  const key = body.text('streamKey').trim()
  if (!isRtmpAddress(rtmpUrl)) throw badRequest('The RTMP URL must begin with rtmp:// or rtmps://.')
  const mayKeepKey = before && (before.hiddenKey === '' || before.rtmpUrl === rtmpUrl)
  if (key.length > 1000 || (!key && !mayKeepKey))
    throw badRequest('Enter the stream key of this destination.')
  // The flag is looked up with "in", because false is a real answer and must differ from a field
  // that wasn't sent.
  return {
    provider,
    rtmpUrl,
    label: cutText(body.text('label').trim(), 100) || before?.label || provider,
    enabled: 'enabled' in body.all ? body.flag('enabled') : (before?.enabled ?? true),
    hiddenKey: key ? seals.encrypt('stream key', key) : (before?.hiddenKey ?? ''),
  }
}

/** A workspace's saved destinations. */
export function destinationRoutes(api: FastifyInstance, platform: Platform) {
  const destinations = platform.records.of(STREAMING_DESTINATIONS)
  const needStreamer = (request: FastifyRequest) => {
    const caller = platform.callers.need(request)
    needPermission(caller, 'studio.manageSession')
    return caller
  }
  // Searches only in the caller's account, so the id of another workspace's destination gives the
  // same 404 as an unknown one. The 403 is for records of colleagues.
  const needOwn = (request: IdRequest) => {
    const caller = needStreamer(request)
    const destination = destinations.find({ ownerId: caller.accountId, id: request.params.id })
    if (!destination) throw notFound('This destination does not exist.')
    if (!mayChange(caller, destination)) throw forbidden('Your workspace role may not do this.')
    return destination
  }
  // The event carries just the kind and id. Whoever follows it has to read the record for the
  // rest.
  const announce = (
    name: 'record.created' | 'record.updated' | 'record.deleted',
    saved: Stored<StreamingDestination>,
  ) => {
    platform.events.announce(name, saved.ownerId ?? '', { kind: 'streaming-destination', id: saved.id })
    return { success: true, destination: show(saved) }
  }

  api.get(PATH, (request) => {
    const caller = needStreamer(request)
    return {
      destinations: destinations
        .list({ ownerId: caller.accountId })
        .map((one) => ({ ...show(one), isReadOnly: !mayChange(caller, one) })),
      notice: REHEARSAL_NOTICE,
    }
  })

  api.post(PATH, (request) => {
    const { accountId: ownerId, user } = needStreamer(request)
    if (destinations.count({ ownerId }) >= MAX_DESTINATIONS)
      throw badRequest('Remove a destination before adding another.')
    // The body is read before anything is created, so a refused one leaves no record. Owner and
    // creator come from the caller, since readDestination takes neither from the body.
    return announce(
      'record.created',
      destinations.create({ ...readDestination(platform, bodyOf(request)), ownerId, createdBy: user.id }),
    )
  })

  api.patch(`${PATH}/:id`, (request: IdRequest) => {
    const before = needOwn(request)
    return announce(
      'record.updated',
      destinations.update(before.id, readDestination(platform, bodyOf(request), before)),
    )
  })

  api.delete(`${PATH}/:id`, (request: IdRequest) => {
    const destination = needOwn(request)
    destinations.remove(destination.id)
    return announce('record.deleted', destination)
  })

  // Always empty: here, keys are only stored in destinations, and those are never returned.
  api.get('/streaming/credentials', (request) => {
    platform.callers.need(request)
    return { credentials: {} }
  })
}
