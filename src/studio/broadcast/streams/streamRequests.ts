/*
 * Talks to the server about going live, for outside destinations and for the platform's own
 * stream. Starts and stops of outside destinations pass through askConverters, which turns a
 * refusal into a StreamRequestError that carries the server's answer. A caller that catches one
 * hands it to reconcileStreamsAfterFailure, which works out from that answer what the page's list
 * should now hold. Start requests also carry the composition, meaning who is visible and who is in
 * focus, taken from the studio at the moment of the call.
 */
import { type AnyRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { ApiError, refusalIn } from '@/lib/api/ApiError'
import { text } from '@/lib/language/translate'
import { streamPlatformOf } from '@/lib/streamPlatforms'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import type { Studio } from '../../state/Studio'
import { askAsManager, roomKeyOf } from '../roomRequests'
import { annotateDestinations, matchRunningConverters, reconcileConverterStates } from './matchConverters'
import { identityOf, type LiveStreamDestination, type OtherStream } from './streamDestination'

type Destinations = readonly LiveStreamDestination[]

/**
 * Who is visible in a stream, and who is in focus: a shared screen, else the speaker. People
 * backstage are left out.
 */
export function compositionOf({ media, room }: Studio) {
  const { participants, activeSpeakerId, isScreenSharing, screenShareUid } = media.get()
  const { greenRoomParticipants, snapshot } = room.get()
  const isBackstage = (uid: string) =>
    greenRoomParticipants.includes(snapshot?.participants[uid]?.participantId ?? '')
  // A tile with an owner is judged by that owner, so a screen shared by someone backstage is left
  // out along with the person.
  const tiles = participants.filter(({ rawUid, ownerUid }) => !isBackstage(ownerUid ?? rawUid))
  // A copy, because the person's own screen may be added below and tiles must stay as filtered.
  // That screen is added only if the person's own tile passed the backstage filter.
  const onAir: Pick<ParticipantTile, 'rawUid' | 'isScreenShare'>[] = [...tiles]
  // The person's own shared screen has no tile on this page.
  if (isScreenSharing && screenShareUid && tiles.some(({ isLocal }) => isLocal))
    onAir.push({ rawUid: String(screenShareUid), isScreenShare: true })
  // With tiles 101 and 102 and speaker 102, the focus is 102. If the person also shares screen
  // 900, the uids become 101, 102 and 900, and the focus is 900. If there is no screen and the
  // speaker isn't on air, the focus is null.
  const focus =
    onAir.find(({ isScreenShare }) => isScreenShare) ??
    onAir.find(({ rawUid }) => rawUid === String(activeSpeakerId))
  return {
    streamUids: onAir.map(({ rawUid }) => Number(rawUid)),
    focusStreamUid: focus ? Number(focus.rawUid) : null,
  }
}

/** A refused start or stop; its answer tells what the server still has running. */
class StreamRequestError extends ApiError {
  override readonly name = 'StreamRequestError'
}

type ConverterAction = 'start' | 'stop'

const FAILED = {
  start: text('Could not start the live stream.'),
  stop: text('Could not stop the live stream.'),
}

const converterPath = (action: ConverterAction) => `/agora/streaming/${action}`

/** After a refused stop, the answer's list of running streams replaces the page's. */
function toStreamError(action: ConverterAction, answer: AnyRecord, status = 200): StreamRequestError {
  // Reconciling reads stopResults and replacementApplied, so a stop's results are copied under
  // those names here. A start's answer is passed on unchanged.
  const stopped = { ...answer, replacementApplied: true, stopResults: answer.results }
  // The message is the answer's error, else its message, else the general sentence for the action.
  // Status 200 stands for a refusal that came inside an otherwise successful response.
  return new StreamRequestError(textOf(answer.error) || textOf(answer.message) || FAILED[action], {
    status,
    path: converterPath(action),
    method: 'POST',
    code: textOf(answer.code) || undefined,
    payload: action === 'stop' ? stopped : answer,
  })
}

/**
 * The server can refuse in two ways, by a failed request or by an answer with an error field, and
 * both leave here as the same kind of error. A failure in which refusalIn finds no refusal is
 * thrown on as it is, and reconciling then leaves the list alone.
 */
async function askConverters(studio: Studio, action: ConverterAction, body: object): Promise<AnyRecord> {
  const request = { body: { channelName: roomKeyOf(studio), ...body } }
  const answer = await askAsManager(studio, converterPath(action), request).catch((error: unknown) => {
    const refusal = refusalIn(error)
    throw refusal ? toStreamError(action, refusal.payload, refusal.status) : error
  })
  if (answer.error) throw toStreamError(action, answer)
  return answer
}

/** Starts outside destinations, and answers each with the state of its converter. */
export async function startStreamDestinations(
  studio: Studio,
  destinations: Destinations,
  { replaceExisting = true } = {},
) {
  // Saved destinations travel as bare ids. An entry without one yields an empty array, which
  // flatMap drops, so "a", null, "b" becomes "a", "b".
  const destinationIds = destinations.flatMap(({ destinationId }) => destinationId ?? [])
  const platforms = destinations
    .filter(({ destinationId }) => !destinationId)
    .map(({ platform, requestIdentity, streamUrl, streamKey }) => ({
      name: platform,
      requestIdentity,
      rtmpUrl: streamUrl,
      streamKey,
    }))
  const answer = await askConverters(studio, 'start', {
    ...(platforms.length > 0 && { platforms }),
    ...(destinationIds.length > 0 && { destinationIds }),
    replaceExisting,
    ...compositionOf(studio),
  })
  // Converters reported as unavailable are matched as well, so that their destinations get a state
  // too.
  const converters = [...listOf(answer.converters), ...listOf(answer.unavailableConverters)]
  return annotateDestinations(destinations, converters, textOf(answer.channelName) || roomKeyOf(studio))
}

/** The outside destinations to which the room is live, by whichever page. */
export async function readRunningDestinations(studio: Studio): Promise<OtherStream[]> {
  const channelName = encodeURIComponent(roomKeyOf(studio))
  const { converters } = await askAsManager(studio, `/agora/streaming/running?channelName=${channelName}`)
  return listOf(converters)
    .map(recordOf)
    .map((converter) => {
      const platform = textOf(converter.platform)
      return {
        platform,
        name: textOf(converter.name) || streamPlatformOf(platform).name,
        converterId: textOf(converter.converterId),
        stopCapability: textOf(converter.stopCapability),
      }
    })
}

/** Stops these outside destinations, with `all` those of other pages too; fails when one of them still broadcasts. */
export async function stopStreamDestinations(
  studio: Studio,
  destinations: readonly Pick<LiveStreamDestination, 'converterId' | 'stopCapability'>[],
  { all = false } = {},
): Promise<void> {
  // A stop needs both the converter's id and its stop capability, so entries that lack either are
  // left out. The request is sent even if none remain, which is what lets `all` work with an empty
  // list.
  const converterStops = destinations
    .filter(({ converterId, stopCapability }) => converterId && stopCapability)
    .map(({ converterId, stopCapability }) => ({ converterId, stopCapability }))
  const { results } = await askConverters(studio, 'stop', { converterStops, all })
  // Only an explicit false counts as still running. A result that doesn't mention deletion is
  // taken as stopped.
  const survivor = listOf(results)
    .map(recordOf)
    .find(({ deleted }) => deleted === false)
  if (!survivor) return
  const message = text('Some destinations are still broadcasting. Please try again.')
  // The survivor's own error takes precedence over the general message. rtmpStatePartial makes
  // reconciling use the results, so the destinations that did stop can leave the list although the
  // call fails.
  throw toStreamError('stop', { error: survivor.error, message, rtmpStatePartial: true, results })
}

/** The address of a request about the platform's own stream. */
export const ownStreamPath = (studio: Studio, action: 'start' | 'stop' | 'layout') =>
  `/webinar-broadcast/${encodeURIComponent(roomKeyOf(studio))}/${action}`

/** Starts or stops the platform's own stream. */
export const askOwnStream = (studio: Studio, action: 'start' | 'stop') =>
  askAsManager(studio, ownStreamPath(studio, action), {
    body: { webinarId: studio.entry.get().webinarId || undefined, ...compositionOf(studio) },
    timeoutMs: 20_000,
  })

/** The outside destinations as a refusal describes them; null when it tells nothing about them. */
export function reconcileStreamsAfterFailure(
  error: unknown,
  current: Destinations,
  requested: Destinations,
): Destinations | null {
  if (!(error instanceof StreamRequestError)) return null
  const answer = error.payload
  const { rtmpStateAuthoritative, rtmpStatePartial, replacementApplied, activeConverters, stopResults } =
    answer
  const channelName = textOf(answer.channelName)
  // Merges both lists by identity. A requested entry replaces the current one but keeps its
  // position: A, B with B2, C requested gives A, B2, C, if B2 has the identity of B.
  const known = [...new Map([...current, ...requested].map((one) => [identityOf(one), one])).values()]
  // An authoritative answer describes everything that runs, so it is matched alone. It is tested
  // before the partial flag and wins if both are set.
  if (rtmpStateAuthoritative === true) return matchRunningConverters(known, activeConverters, channelName)
  if (rtmpStatePartial !== true) return null
  // A destination that refused to stop is still running, so it joins the converters to be matched.
  // It is marked 'stop_failed' unless the server gave it a state.
  const survivors = listOf(stopResults)
    .map(recordOf)
    .filter(({ deleted }) => deleted === false)
    .map((result) => ({ ...result, state: result.state ?? 'stop_failed' }))
  const matched = reconcileConverterStates(known, [...listOf(activeConverters), ...survivors], channelName)
  const isUntold = (one: LiveStreamDestination) => !matched.map(identityOf).includes(identityOf(one))
  // Suppose the page has A and B and the answer tells of B alone. If a replacement was applied, as
  // is set for each refused stop, the list becomes B. Otherwise A was merely not mentioned, so it
  // stays and comes first.
  return replacementApplied === true ? matched : [...current.filter(isUntold), ...matched]
}
