import { isManagerRole } from '@protocol/roles'
import type { RoomNotices } from '@protocol/room/events'
import { text, translate } from '@/lib/language/translate'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { getUserId } from '@/lib/session/user'
import { isStreamActive } from '@/lib/streamPlatforms'
import { toast } from '@/lib/toasts/toast'
import { isEndingForAll } from '../../session/ending/endMeetingForAll'
import { heldEventOf } from '../../session/heldEvent'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { roomKeyOf } from '../roomRequests'
import { loadPlannedStreams } from './plannedStreams'
import { persistPrelaunchStreams, readPrelaunchStreams } from './prelaunchStreams'
import { keepRunningStreams, readRunningStreams } from './runningStreams'
import {
  connectingEntry,
  identityOf,
  isOwnStream,
  type LiveStreamDestination,
  type OtherStream,
  ownStreamEntry,
  requestOf,
  sendsNothing,
  type StreamStartRequest,
} from './streamDestination'
import {
  askOwnStream,
  readRunningDestinations,
  reconcileStreamsAfterFailure,
  startStreamDestinations,
  stopStreamDestinations,
} from './streamRequests'
import {
  type AttentionCause,
  tellNeedsAttention,
  tellOffAir,
  tellPrelaunchLive,
  tellStreamFailure,
} from './streamToasts'

type Destinations = readonly LiveStreamDestination[]

interface StreamsState {
  streams: Destinations
  /** As `readOthers` has found them last. */
  others: readonly OtherStream[]
  /** What the next Go Live starts; without any, that is the platform's own stream. */
  pending: readonly StreamStartRequest[]
  /** One action runs at a time. */
  isBusy: boolean
  needsAttention: boolean
}

const failure = (message: string, code: string) => Object.assign(new Error(message), { code })

/** Whether somebody else who runs the room by their account goes on with it. */
const doOthersGoOn = (studio: Studio): boolean => {
  const { room, entry } = studio
  if (isEndingForAll(studio) || room.get().isMeetingEnded) return false
  return Object.values(room.get().snapshot?.participants ?? {}).some(
    ({ role, accountUserId, connectionState }) =>
      isManagerRole(role) &&
      !!accountUserId &&
      accountUserId !== getUserId(entry.get().user) &&
      connectionState === 'connected',
  )
}

/** The destinations to which this page streams, and all that a host does with them. */
class LiveStreams implements Live<StreamsState> {
  readonly #studio: Studio
  readonly #state = createLiveRecord<StreamsState>({
    streams: [],
    others: [],
    pending: [],
    isBusy: false,
    needsAttention: false,
  })
  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe
  /** The event for which `pending` was chosen. Its host may stay for the next one. */
  #plannedFor: string | null = null
  /** What the plan said last. While `pending` is this list, the host has picked nothing else. */
  #plan: readonly StreamStartRequest[] | null = null
  /** The event whose host has read that planned destinations are gone. */
  #toldOfGapsIn: string | null = null
  /** The last reading of the plan. Whatever starts a stream waits for it. */
  #planned = Promise.resolve()
  /** The latest action. */
  #action = Promise.resolve()

  constructor(studio: Studio) {
    this.#studio = studio
    const { webinarId } = studio.entry.get()
    const pending = readPrelaunchStreams(roomKeyOf(studio), webinarId)
    this.#state.patch({ pending })
    if (webinarId && pending.length > 0) this.#plannedFor = webinarId
  }

  /** Has the next Go Live start what was planned for the room's event, unless its host has picked something else. */
  plan(): Promise<void> {
    this.#planned = this.#planned.then(() => this.#readPlan())
    return this.#planned
  }

  async #readPlan(): Promise<void> {
    const eventId = await heldEventOf(this.#studio).ask()
    const { pending } = this.get()
    const isForEvent = this.#plannedFor === null ? pending.length > 0 : this.#plannedFor === eventId
    const isPicked = isForEvent && pending !== this.#plan
    try {
      // Read each time, and not stored: a colleague may have changed the plan.
      if (!isPicked) {
        const { requests, areSomeGone } = await loadPlannedStreams(this.#studio, eventId)
        this.#plan = requests
        this.#state.patch({ pending: requests })
        if (areSomeGone) this.#tellOfGaps(eventId)
      }
      this.#plannedFor = eventId
    } catch (error) {
      // What the plan said before still counts.
      if (isForEvent) return logger.warn('[Studio] Could not read the plan of the stream again:', error)
      // Nothing may go to the channels of the event before.
      this.#state.patch({ pending: [] })
      logger.error('[Studio] Failed to load the planned streaming destinations:', error)
      toast.error(translate('The planned streaming destinations could not be loaded'), {
        description: translate('Add them under Streams before you go live.'),
      })
    }
  }

  /** Tells the host once for each event: the plan is read again whenever it is shown. */
  #tellOfGaps(eventId: string) {
    if (this.#toldOfGapsIn === eventId) return
    this.#toldOfGapsIn = eventId
    toast.warning(translate('Not all planned streaming destinations can be used'), {
      description: translate(
        'Some were deleted or switched off, and Go Live starts without them. Add others under Streams.',
      ),
    })
  }

  /** Lists what this tab has started before a reload: a host may have to stop a single destination. */
  listAgain(): void {
    if (this.get().streams.length === 0) this.#state.patch({ streams: readRunningStreams(this.#studio) })
  }

  /** For the dialog, which shows the failure that this throws. */
  async startStreamDestination(request: StreamStartRequest): Promise<void> {
    if (this.get().isBusy) throw new Error(text('Another stream action is still in progress.'))
    await this.#alone(async () => {
      await this.#planned
      try {
        await (isOwnStream(request)
          ? this.#startOwnStream(request.name)
          : this.#addOutside(connectingEntry(request)))
      } catch (error) {
        logger.error('[Studio] Failed to start stream:', error)
        throw error
      }
    })
  }

  /** Goes live to the destinations that were picked, else to the platform's own stream; while live, it stops. */
  async goLive(): Promise<void> {
    if (this.get().streams.length > 0 || this.#studio.room.get().isLiveStreaming) return this.stopLive()
    await this.#alone(async () => {
      await this.plan()
      const { pending } = this.get()
      if (pending.length > 0) await this.#startPending()
      // If other destinations were picked, the platform's own stream starts only if it is among them.
      if (pending.length > 0 && !pending.some(isOwnStream)) return
      try {
        await this.#startOwnStream()
        const description = translate('Halvo CDN broadcast started successfully')
        toast(translate('🔴 You are live'), { description, duration: 4_000 })
      } catch (error) {
        logger.error('[Studio] Failed to start Go Live broadcast:', error)
        tellStreamFailure('goLive', error)
      }
    })
  }

  startPrelaunchDestinations(): Promise<void> {
    return this.#alone(() => this.#startPending())
  }

  async #startPending(): Promise<void> {
    if (!this.#studio.media.get().joined) {
      const description = translate(
        "We're finishing the connection to the room. Try Go Live again in a moment.",
      )
      return void toast.error(translate('Still connecting'), { description })
    }
    const requested = this.get()
      .pending.filter((one) => !isOwnStream(one))
      .map(connectingEntry)
    try {
      const answered = await this.#start(requested, this.get().streams.length === 0)
      if (!answered.some(isStreamActive))
        throw failure(
          text('No destinations could start. Check your streaming settings and try again.'),
          'RTMP_NO_DESTINATIONS_LIVE',
        )
      const others = this.#outside.filter((one) => !answered.map(identityOf).includes(identityOf(one)))
      this.#showOutside([...others, ...answered])
      if (this.#noteUnconfirmed(answered, 'prelaunch')) tellPrelaunchLive(answered)
    } catch (error) {
      logger.error('[Studio] Failed to start prelaunch streaming destinations:', error)
      this.#keepPending([])
      this.#state.patch({ needsAttention: true })
      tellStreamFailure('prelaunch', error)
    }
  }

  /**
   * To drop one outside destination, the server restarts all others, which interrupts them for a
   * moment.
   */
  stopStreamDestination(id: string): Promise<void> {
    return this.#stopping('[Studio] Failed to stop RTMP stream:', async () => {
      const stopped = this.get().streams.find((one) => one.id === id)
      if (!stopped) return
      if (isOwnStream(stopped)) return this.#stopOwnStream()
      const remaining = this.#outside.filter((one) => one !== stopped)
      if (sendsNothing(stopped)) {
        this.#showOutside(remaining)
        this.#state.patch({ needsAttention: remaining.some(({ status }) => status === 'error') })
      } else if (remaining.length === 0) await this.#stopOutside()
      else {
        const answered = await this.#start(remaining, true)
        this.#showOutside(answered)
        this.#noteUnconfirmed(answered, 'update')
      }
      this.#setPending(this.get().pending.filter((one) => one.destinationId !== stopped.destinationId))
    })
  }

  /** Finds the outside destinations that this page doesn't list: their starter may have left. */
  async readOthers(): Promise<void> {
    try {
      const running = await readRunningDestinations(this.#studio)
      const listed = new Set(this.get().streams.map(({ converterId }) => converterId))
      this.#state.patch({ others: running.filter(({ converterId }) => !listed.has(converterId)) })
    } catch (error) {
      logger.warn('[Studio] Could not read which streams others have started:', error)
    }
  }

  stopOther(other: OtherStream): Promise<void> {
    return this.#stopping('[Studio] Failed to stop a stream of another page:', async () => {
      await stopStreamDestinations(this.#studio, [other])
      this.#dropOthers([other.converterId])
      this.#studio.room.get().emitLivestreamUpdate(this.get().streams.some(isStreamActive))
    })
  }

  #dropOthers(converterIds: readonly string[]) {
    const others = this.get().others.filter(({ converterId }) => !converterIds.includes(converterId))
    this.#state.patch({ others })
  }

  /**
   * The page may list no streams although the room is live, as when another host has started them.
   * Then this stops everything that may run. The next Go Live on this page starts the same
   * destinations. They are not stored, because a later event has its own plan.
   */
  stopLive(): Promise<void> {
    const ended = this.get().streams
    const isUnknown = ended.length === 0
    const hadOutside = this.#outside.length > 0
    return this.#stopping('[Studio] Failed to stop all live streams:', async () => {
      if (isUnknown || hadOutside) await this.#stopOutside({ all: true })
      if (isUnknown || this.#own.length > 0) await this.#stopOwnStream()
      if (hadOutside) this.#state.patch({ pending: ended.map(requestOf) })
      tellOffAir(this.#studio)
    })
  }

  /**
   * Called when the host leaves. The platform's own stream goes on for its audience, and so do the
   * workspace's channels while colleagues go on with the show.
   */
  async stopOnLeave(): Promise<void> {
    const { streams } = this.get()
    const keepsChannels = this.#studio.role.get().isOfTeam && doOthersGoOn(this.#studio)
    const goesOn = (one: LiveStreamDestination) => isOwnStream(one) || (keepsChannels && !!one.destinationId)
    const ended = streams.filter((one) => !goesOn(one) && !sendsNothing(one))
    if (ended.length === 0) return
    await stopStreamDestinations(this.#studio, ended)
    this.#studio.room.get().emitLivestreamUpdate(streams.some((one) => goesOn(one) && isStreamActive(one)))
  }

  /** Starts the platform's own stream for a webinar; the answer lists it, once the webinar has started too. */
  async prepareOwnStream(name?: string): Promise<() => void> {
    const entry = ownStreamEntry(await askOwnStream(this.#studio, 'start'), name)
    return () => this.#show([entry, ...this.#outside])
  }

  /**
   * The server ends the platform's own stream together with the webinar. This stops the others,
   * also those that a reloaded page doesn't list: they would broadcast what the hosts say
   * afterwards.
   */
  async endWithWebinar(): Promise<void> {
    // Otherwise a destination that is just being started would go live after the end.
    await this.#action.catch(() => {})
    const isUnknown = this.get().streams.length === 0 && this.#studio.room.get().isLiveStreaming
    const mayOthersRun = isUnknown || this.#outside.length > 0
    this.#show(this.#outside)
    if (mayOthersRun)
      await this.#stopping('[Studio] Failed to stop the streams of a webinar:', () =>
        this.#stopOutside({ all: true }),
      )
  }

  /** Another host has ended all that this page still lists. */
  takeEndByOthers(): void {
    const { isBusy, streams } = this.get()
    if (!isBusy && streams.some(isStreamActive)) this.#list([])
  }

  /** A host has ended some streams, and the room goes on with the others. */
  readonly dropEnded = ({ converterIds, ownStream }: RoomNotices['meeting-state:streams-ended']): void => {
    const hasEnded = (one: LiveStreamDestination) =>
      isOwnStream(one) ? ownStream : converterIds.includes(one.converterId ?? '')
    const streams = this.get().streams.filter((one) => !hasEnded(one))
    if (streams.length < this.get().streams.length) this.#list(streams)
    this.#dropOthers(converterIds)
  }

  update(id: string, changes: Pick<LiveStreamDestination, 'config'>): void {
    this.#state.patch({
      streams: this.get().streams.map((one) => (one.id === id ? { ...one, ...changes } : one)),
    })
  }

  get #own(): Destinations {
    return this.get().streams.filter(isOwnStream)
  }

  get #outside(): Destinations {
    return this.get().streams.filter((one) => !isOwnStream(one))
  }

  async #alone(action: () => Promise<void>): Promise<void> {
    if (this.get().isBusy) return
    this.#state.patch({ isBusy: true })
    this.#action = action().finally(() => this.#state.patch({ isBusy: false }))
    await this.#action
  }

  #stopping(logText: string, stop: () => Promise<void>): Promise<void> {
    return this.#alone(() =>
      stop().catch((error: unknown) => {
        logger.error(logText, error)
        tellStreamFailure('stop', error)
      }),
    )
  }

  async #startOwnStream(name?: string) {
    const show = await this.prepareOwnStream(name)
    show()
    this.#state.patch({ needsAttention: false })
  }

  async #stopOwnStream() {
    await askOwnStream(this.#studio, 'stop')
    this.#show(this.#outside)
  }

  /**
   * If the destination is live already, it is replaced, and all outside destinations start anew.
   */
  async #addOutside(entry: LiveStreamDestination) {
    const isSame = ({ destinationId, platform }: LiveStreamDestination) =>
      entry.destinationId ? destinationId === entry.destinationId : platform === entry.platform
    const others = this.#outside.filter((one) => !isSame(one))
    const replaces = this.#outside.some((one) => isSame(one) && !sendsNothing(one))
    const answered = await this.#start(replaces ? [...others, entry] : [entry], replaces)
    const isEntryLive = answered.some((one) => one.id === entry.id && isStreamActive(one))
    if (replaces) this.#showOutside(answered)
    else if (isEntryLive) this.#showOutside([...others, ...answered])
    if (isEntryLive) return void this.#noteUnconfirmed(answered, 'start')
    throw failure(
      text(
        'The destination did not confirm a live connection. Check its stream key and server URL, then try again.',
      ),
      'RTMP_DESTINATION_NOT_LIVE',
    )
  }

  #start(requested: Destinations, replaceExisting: boolean): Promise<Destinations> {
    return startStreamDestinations(this.#studio, requested, { replaceExisting }).catch(
      this.#repairing(requested),
    )
  }

  async #stopOutside(scope?: { all: boolean }) {
    await stopStreamDestinations(this.#studio, this.#outside, scope).catch(this.#repairing([]))
    this.#showOutside([])
  }

  /** Updates the list with what the error says is still running, and throws the error again. */
  #repairing = (requested: Destinations) => (error: unknown) => {
    const outside = reconcileStreamsAfterFailure(error, this.#outside, requested)
    if (outside) this.#showOutside(outside)
    throw error
  }

  /** Notes which destinations didn't go live. True if all did. */
  #noteUnconfirmed(answered: Destinations, cause: AttentionCause): boolean {
    const unconfirmed = answered.filter((one) => !isStreamActive(one))
    this.#keepPending(unconfirmed)
    this.#state.patch({ needsAttention: unconfirmed.length > 0 })
    if (unconfirmed.length > 0) tellNeedsAttention(unconfirmed, cause, answered.length - unconfirmed.length)
    return unconfirmed.length === 0
  }

  /** Keeps outside destinations that should be live and aren't for the next Go Live. */
  #keepPending(unconfirmed: Destinations) {
    const keyOf = ({ destinationId, platform }: StreamStartRequest) => destinationId || platform
    const liveKeys = new Set(this.#outside.filter(isStreamActive).map(keyOf))
    const wanted = new Map([...this.get().pending, ...unconfirmed].map((one) => [keyOf(one), one]))
    this.#setPending([...wanted.values()].filter((one) => !isOwnStream(one) && !liveKeys.has(keyOf(one))))
  }

  #setPending(pending: readonly StreamStartRequest[]) {
    this.#state.patch({ pending })
    persistPrelaunchStreams(roomKeyOf(this.#studio), this.#studio.entry.get().webinarId, pending)
  }

  #showOutside = (outside: Destinations) => this.#show([...this.#own, ...outside])

  #list(streams: Destinations) {
    this.#state.patch({ streams, ...(streams.length === 0 && { needsAttention: false }) })
    keepRunningStreams(this.#studio, streams)
  }

  #show(streams: Destinations) {
    this.#list(streams)
    this.#studio.room.get().emitLivestreamUpdate(streams.some(isStreamActive))
  }
}

/** The page's stream destinations. */
export const streamsOf = studioPart((studio) => new LiveStreams(studio))
