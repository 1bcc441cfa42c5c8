import { cutText, listOf, recordOf, textOf } from '@protocol/fields'
import { isManagerRole } from '@protocol/roles'
import type { Fields } from '../../ground/http/fields'
import { oneOf } from '../../ground/storage/conditions'
import type { PersonAtDoor } from '../../live/doors/describeEntrant'
import { liveOf } from '../../live/live'
import { otherIdsOf } from '../../live/people/carryDecisions'
import { isConnected } from '../../live/people/presence'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Participant } from '../../live/rooms/participant'
import { roleOf, runsRoomByAccount } from '../../live/rooms/roles'
import type { RoomState } from '../../live/rooms/roomState'
import { setLiveStreaming } from '../../live/session/tellSession'
import type { Platform } from '../../platform'
import { mayStillManage } from '../recorder/needRoomManager'
import { isThere } from './broadcasts'
import { isRtmpAddress, REHEARSAL_NOTICE, STREAMING_DESTINATIONS } from './destinations'

const MAX_CONVERTERS = 20
const KEPT_ENDED = 100

/**
 * One outside destination of a room's stream, stored with the room's session. Its address and key
 * aren't stored there.
 */
export interface Converter {
  converterId: string
  stopCapability: string
  state: 'running' | 'failed'
  platform: string
  destinationId?: string
  /** A co-host from outside streams to a destination of their own workspace. */
  isOfOthers?: true
  requestIdentity?: string
  notice: string
  /** Whose page lists it. */
  startedBy: string
  /** Missing in records of earlier versions. */
  starter?: PersonAtDoor
}

type Target = Pick<Converter, 'platform' | 'destinationId' | 'isOfOthers' | 'requestIdentity'> & {
  isUsable: boolean
}

interface Starter {
  startedBy: string
  starter: PersonAtDoor
  /** Whose saved destinations their page lists. */
  workspaceId: string | undefined
}

/** The outside destinations to which rooms are live. Nothing leaves this machine, and each of them says so. */
export class Converters {
  readonly #platform: Platform

  constructor(platform: Platform) {
    this.#platform = platform
  }

  /** Starts the saved destinations and the typed ones that a request names, if it says so in place of its sender's. */
  start(room: LiveRoom, state: RoomState, body: Fields, { startedBy, starter, workspaceId }: Starter) {
    const isKept = (one: Converter) => !body.flag('replaceExisting') || one.startedBy !== startedBy
    const kept = (state.converters ?? []).filter(isKept)
    const targets = [
      ...this.#savedTargets(room, body.all.destinationIds, workspaceId),
      ...typedTargets(body.all.platforms),
    ]
    const started = targets.map(({ isUsable, ...target }, index): Converter => {
      const converterId = this.#platform.records.nextId()
      const runs = isUsable && kept.length + index < MAX_CONVERTERS && !this.#isMadeToFail(target.platform)
      return {
        ...target,
        converterId,
        stopCapability: this.#platform.seals.fingerprint('converter', converterId),
        state: runs ? 'running' : 'failed',
        notice: REHEARSAL_NOTICE,
        startedBy,
      }
    })
    const converters = started.filter(({ state }) => state === 'running')
    state.converters = kept
    // Each channel takes only one stream. A reloaded page doesn't know that it already has one.
    const isSentAnew = ({ destinationId }: Converter) =>
      destinationId !== undefined && converters.some((one) => one.destinationId === destinationId)
    if (kept.some(isSentAnew)) this.#end(room, isSentAnew)
    state.converters = [...state.converters, ...converters.map((one) => ({ ...one, starter }))]
    // The room shows that it is live, whatever the page says, so that nobody can stream a meeting
    // secretly.
    if (converters.length > 0 && !state.isLiveStreaming) this.#tellWhetherLive(room, state)
    room.changed()
    return { converters, unavailableConverters: started.filter(({ state }) => state !== 'running') }
  }

  /** What goes out now, so that every host can stop a single destination, whoever started it. */
  running({ state }: LiveRoom) {
    const saved = this.#platform.records.of(STREAMING_DESTINATIONS)
    return (state?.converters ?? []).map((converter) => {
      const { converterId, stopCapability, platform, destinationId = '', isOfOthers } = converter
      const label = isOfOthers ? undefined : saved.get(destinationId)?.label
      return { converterId, stopCapability, platform, name: label ?? '' }
    })
  }

  /**
   * Stops the named destinations. Without names it stops all, because a reloaded page doesn't know
   * which ones run.
   */
  stop(room: LiveRoom, body: Fields) {
    const named = new Set(listOf(body.all.converterStops).map((stop) => recordOf(stop).converterId))
    const areAllMeant = body.flag('all') || named.size === 0
    return this.#end(room, ({ converterId }) => areAllMeant || named.has(converterId)).map((converterId) => ({
      converterId,
      deleted: true,
      state: 'stopped',
    }))
  }

  /**
   * Somebody who no longer runs the room can't go on streaming it to their own channel. Streams to
   * the workspace's channels continue.
   */
  stopThoseOfFormerHosts(room: LiveRoom) {
    const { state } = room
    if (!state?.converters?.some((one) => this.#hasLostStarter(room, one))) return
    this.#end(room, (one) => this.#hasLostStarter(room, one))
    // Updates the room here, because the person's page is gone or has lost the right to.
    this.#tellWhetherLive(room, state)
  }

  /**
   * Ends what is left behind when a host leaves the room. Their page stops what it lists only if they
   * press Leave, and guests who stay must not be broadcast without a host. The workspace's channels go
   * on while colleagues go on with the show, or somebody to whom the owner has given the room.
   * While a host who was cut off may be back, only what guests stream to their own channels ends.
   */
  endLeftBehind(room: LiveRoom, leaverId: string, { mayBeBack }: { mayBeBack: boolean }) {
    const { state } = room
    // Guests come and go also while the host's connection is broken.
    if (!state?.converters?.length || !isManagerRole(roleOf(state, leaverId))) return
    const isChosenHost = ({ person }: Participant) =>
      state.isHostChosen && person.participantId === state.hostId && person.accountUserId !== null
    // A guest who was made co-host, as to share their screen, may not know that they are broadcast.
    const doOthersGoOn = [...room.participants.values()].some(
      (one) => isConnected(one) && (runsRoomByAccount(state, one) || isChosenHost(one)),
    )
    // They may have started it on their laptop, and gone on with their phone.
    const idsOfLeaver = [leaverId, ...otherIdsOf(state, leaverId)]
    const isLeftBehind = ({ startedBy, starter, destinationId, isOfOthers }: Converter) => {
      if (starter && isThere(room, starter)) return false
      const isOwnOfLeaver = idsOfLeaver.includes(startedBy) && (!destinationId || !!isOfOthers)
      const isGuest = starter?.standing === null && leaverId !== state.hostId
      if (mayBeBack) return isOwnOfLeaver && isGuest
      return isOwnOfLeaver || !doOthersGoOn
    }
    if (!state.converters.some(isLeftBehind)) return
    this.#end(room, isLeftBehind)
    this.#tellWhetherLive(room, state)
  }

  /**
   * Ends all destinations, for example with their webinar. Pages stop those that they list, but the one that has
   * started a stream may be gone, and the stream would broadcast what the hosts say afterwards.
   */
  endAll(room: LiveRoom, state: RoomState) {
    if (state.converters?.length) this.#end(room, () => true)
    this.#tellWhetherLive(room, state)
  }

  #tellWhetherLive(room: LiveRoom, state: RoomState) {
    const isOnAir = !!state.converters?.length || state.hasOwnStream === true
    setLiveStreaming(this.#platform, room, state, isOnAir)
  }

  #hasLostStarter(room: LiveRoom, { destinationId, isOfOthers, startedBy, starter }: Converter): boolean {
    if ((destinationId !== undefined && !isOfOthers) || !room.state) return false
    const person = starter ?? { participantId: startedBy, accountUserId: null, standing: null }
    // Their role may have moved to another of their pages.
    const ids = [person.participantId, ...otherIdsOf(room.state, person.participantId)]
    return !ids.some((participantId) =>
      mayStillManage(liveOf(this.#platform), room, { ...person, participantId }),
    )
  }

  #end(room: LiveRoom, isMeant: (one: Converter) => boolean): string[] {
    const running = room.state?.converters ?? []
    const converterIds = running.filter(isMeant).map(({ converterId }) => converterId)
    if (room.state) {
      room.state.converters = running.filter((one) => !isMeant(one))
      const ended = [...(room.state.endedConverterIds ?? []), ...converterIds]
      room.state.endedConverterIds = ended.slice(-KEPT_ENDED)
    }
    room.changed()
    room.tell('meeting-state:streams-ended', { converterIds, ownStream: false }, { to: 'managers' })
    return converterIds
  }

  #savedTargets({ ownerId }: LiveRoom, ids: unknown, workspaceId = ownerId): Target[] {
    return listOf(ids)
      .slice(0, MAX_CONVERTERS)
      .map((id) => {
        const destinationId = cutText(textOf(id), 64)
        const saved = this.#platform.records
          .of(STREAMING_DESTINATIONS)
          .find({ ownerId: oneOf([ownerId, workspaceId]), id: destinationId })
        return {
          destinationId,
          ...(saved && saved.ownerId !== ownerId && { isOfOthers: true }),
          platform: saved?.provider ?? 'custom',
          isUsable: !!saved?.enabled && !!saved.hiddenKey,
        }
      })
  }

  #isMadeToFail = (platform: string) =>
    this.#platform.faults.switched(
      'stream.neverRuns',
      (fault) => (fault.platform ?? platform) === platform,
    ) !== null
}

const typedTargets = (platforms: unknown): Target[] =>
  listOf(platforms)
    .slice(0, MAX_CONVERTERS)
    .map(recordOf)
    .map(({ name, requestIdentity, rtmpUrl, streamKey }) => ({
      platform: cutText(textOf(name), 40),
      requestIdentity: cutText(textOf(requestIdentity), 100),
      isUsable: isRtmpAddress(textOf(rtmpUrl)) && textOf(streamKey).trim() !== '',
    }))
