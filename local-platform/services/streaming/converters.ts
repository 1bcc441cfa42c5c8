import { cutText, listOf, recordOf, textOf } from '@protocol/fields'
import type { Fields } from '../../ground/http/fields'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { RoomState } from '../../live/rooms/roomState'
import type { Platform } from '../../platform'
import { isRtmpAddress, REHEARSAL_NOTICE, STREAMING_DESTINATIONS } from './destinations'

const MOST_CONVERTERS = 20

/** One outside destination of a room's stream, kept with the room's session. Neither its address nor its key is. */
export interface Converter {
  converterId: string
  stopCapability: string
  state: 'running' | 'failed'
  platform: string
  destinationId?: string
  requestIdentity?: string
  notice: string
}

type Target = Pick<Converter, 'platform' | 'destinationId' | 'requestIdentity'> & { isUsable: boolean }

/** The outside destinations to which rooms are live. Nothing leaves this machine, and each of them says so. */
export class Converters {
  readonly #platform: Platform

  constructor(platform: Platform) {
    this.#platform = platform
  }

  /** Starts the saved destinations and the typed ones that a request names. */
  start(room: LiveRoom, state: RoomState, body: Fields) {
    const kept = body.flag('replaceExisting') ? [] : (state.converters ?? [])
    const targets = [
      ...this.#savedTargets(room, body.all.destinationIds),
      ...typedTargets(body.all.platforms),
    ]
    const started = targets.map(({ isUsable, ...target }, index): Converter => {
      const converterId = this.#platform.records.nextId()
      const runs = isUsable && kept.length + index < MOST_CONVERTERS && !this.#isMadeToFail(target.platform)
      return {
        ...target,
        converterId,
        stopCapability: this.#platform.seals.fingerprint('converter', converterId),
        state: runs ? 'running' : 'failed',
        notice: REHEARSAL_NOTICE,
      }
    })
    const converters = started.filter(({ state }) => state === 'running')
    state.converters = [...kept, ...converters]
    room.changed()
    return { converters, unavailableConverters: started.filter(({ state }) => state !== 'running') }
  }

  /** Stops all of them: a page that was reloaded no longer knows which ones run. */
  stop(room: LiveRoom) {
    const stopped = room.state?.converters ?? []
    if (room.state) room.state.converters = []
    room.changed()
    return stopped.map(({ converterId }) => ({ converterId, deleted: true, state: 'stopped' }))
  }

  #savedTargets({ ownerId }: LiveRoom, ids: unknown): Target[] {
    return listOf(ids)
      .slice(0, MOST_CONVERTERS)
      .map((id) => {
        const destinationId = cutText(textOf(id), 64)
        const saved = this.#platform.records.of(STREAMING_DESTINATIONS).find({ ownerId, id: destinationId })
        return {
          destinationId,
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
    .slice(0, MOST_CONVERTERS)
    .map(recordOf)
    .map(({ name, requestIdentity, rtmpUrl, streamKey }) => ({
      platform: cutText(textOf(name), 40),
      requestIdentity: cutText(textOf(requestIdentity), 100),
      isUsable: isRtmpAddress(textOf(rtmpUrl)) && textOf(streamKey).trim() !== '',
    }))
