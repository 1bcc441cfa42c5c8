import { type AnyRecord, listOf, recordOf, textOf } from '@protocol/fields'
import type { LiveStreamDestination } from './streamDestination'

type Destinations = readonly LiveStreamDestination[]

const lower = (value: unknown) => textOf(value).toLowerCase()
const readConverters = (converters: unknown) => listOf(converters).map(recordOf)

/** A saved destination is known by its id, a typed one by its request; only one with neither by its platform. */
function findConverter(destination: LiveStreamDestination, converters: readonly AnyRecord[]) {
  const { destinationId, requestIdentity, platform, name } = destination
  if (destinationId) return converters.findLast((converter) => converter.destinationId === destinationId)
  if (requestIdentity)
    return converters.findLast((converter) => converter.requestIdentity === requestIdentity)
  const wanted = lower(platform || name)
  return converters.findLast((converter) =>
    [converter.platform, converter.provider, converter.label].map(lower).includes(wanted),
  )
}

function withConverter(
  destination: LiveStreamDestination,
  converter: AnyRecord | undefined,
  channelName: string,
): LiveStreamDestination {
  const converterState = converter ? lower(converter.state) || 'unconfirmed' : null
  return {
    ...destination,
    channelName: channelName || destination.channelName,
    status: converterState === 'running' ? 'active' : 'error',
    converterId: textOf(converter?.converterId) || null,
    converterState,
    stopCapability: textOf(converter?.stopCapability) || destination.stopCapability || null,
    startedAt: destination.startedAt ?? new Date().toISOString(),
    notice: textOf(converter?.notice),
  }
}

/**
 * Adds to each destination what the start answered for it. Destinations without a running converter
 * get the status "error".
 */
export const annotateDestinations = (destinations: Destinations, converters: unknown, channelName: string) =>
  destinations.map((one) => withConverter(one, findConverter(one, readConverters(converters)), channelName))

/** The destinations that have a running converter. */
export function matchRunningConverters(destinations: Destinations, converters: unknown, channelName = '') {
  const running = readConverters(converters).filter(
    ({ converterId, state }) => converterId && lower(state) === 'running',
  )
  return annotateDestinations(destinations, running, channelName).filter(({ converterId }) => converterId)
}

/** The destinations that have a converter in any state. */
export function reconcileConverterStates(destinations: Destinations, converters: unknown, channelName = '') {
  const known = readConverters(converters).filter(({ converterId }) => converterId)
  return destinations.flatMap((destination) => {
    const converter =
      known.find(({ converterId }) => converterId === destination.converterId) ??
      findConverter(destination, known)
    return converter ? [withConverter(destination, converter, channelName)] : []
  })
}
