/*
 * Keeps one store of what the page knows of her and sends the requests that people make. `follow`
 * watches the room, and for each joined stay it listens to the server's notices and syncs until an
 * answer comes. Notices, answers and own edits all reach the store as actions of the reducer,
 * which ignores those of another room. Requests work without `follow`, but the store learns of the
 * room only through it.
 */
import type { AnyRecord } from '@protocol/fields'
import type { OxaReply, OxaRoomRequests, OxaSyncResult } from '@protocol/oxa/live'
import type { OxaDecision } from '@protocol/oxa/records'
import type { OxaEditOp } from '@protocol/oxa/workspaceEdits'
import type { RoomNotices } from '@protocol/room/events'
import { createStillWanted } from '@/lib/async/stillWanted'
import { translate } from '@/lib/language/translate'
import { createLive, createLiveRecord, type Live } from '@/lib/live/Live'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { toast } from '@/lib/toasts/toast'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { emitRoomRequest } from '@/realtime/room/delivery/emitRoomRequest'
import { sendWithAnswer } from '@/realtime/room/delivery/sendWithAnswer'
import { workspaceEditErrorText } from '../../face/oxaRefusals'
import { OXA_OFF, type OxaLiveAction, oxaLiveReducer, type OxaLiveState } from './oxaLiveReducer'

const ANSWER_WAIT_MS = 8_000
const INVITE_WAIT_MS = 20_000
/**
 * Indexed by the attempt that has just failed. Past the end the lookup gives undefined, which
 * switches to the slow pace.
 */
const OXA_SYNC_RETRY_DELAYS = [1_000, 2_000, 4_000, 8_000]
const OXA_SYNC_SLOW_RETRY_MS = 30_000
/**
 * How long an accepted edit stays pending, so that it doesn't vanish from view before the
 * workspace that holds it arrives.
 */
const OXA_EDIT_SETTLE_MS = 2_000
const EDIT_TOAST_MS = 3_500

/** Codes with which the server says that it doesn't know the state yet. */
const UNSURE_CODES = new Set<unknown>(['oxa_sync_unavailable', 'oxa_sync_retry'])
const OFFLINE: OxaReply = { ok: false, code: 'offline' }

/**
 * `oxa:hearing` is left out because it is emitted without waiting for an answer.
 */
type RequestName = Exclude<keyof OxaRoomRequests, 'oxa:hearing'>

export interface OxaSessionSources {
  room: Live<MeetingStateValue>
  /** Set in the Viewer, which has no workspace, cards or private notes. */
  audience?: boolean
  role?: Live<{ canManage: boolean }>
  /** Opens her tab, on pages that have one. */
  openTab?: () => void
}

/**
 * This page's view of the assistant in one room, and all requests to her. No request ever rejects.
 */
export class OxaSession {
  readonly sources: OxaSessionSources
  readonly role: Live<{ canManage: boolean }>
  readonly #store = createLive(OXA_OFF)
  /**
   * The same store for readers; within this class, changes go through `#dispatch`.
   */
  readonly store: Live<OxaLiveState> = this.#store
  #editCount = 0

  constructor(sources: OxaSessionSources) {
    this.sources = sources
    // Without a role source the person counts as one who can't manage.
    this.role = sources.role ?? createLive({ canManage: false })
  }

  readonly invite = () => this.#ask('oxa:invite', {}, INVITE_WAIT_MS)
  readonly dismiss = () => this.#ask('oxa:dismiss')
  readonly pause = () => this.#ask('oxa:pause')
  readonly resume = () => this.#ask('oxa:resume')
  readonly command = (words: string) => this.#ask('oxa:command', { text: words.trim(), ...this.#visit })
  readonly confirm = (confirmId: string, decision: OxaDecision) =>
    this.#ask('oxa:confirm', { confirmId, decision })

  /**
   * Read anew at each use, so a request names the visit of the moment it is made. The id is
   * undefined while she is away.
   */
  get #visit() {
    return { oxaSessionId: this.store.get().state?.oxaSessionId }
  }

  /** Lets the room see that she is being spoken to. */
  readonly hearing = (): void => {
    const { socket, meetingId } = this.sources.room.get()
    if (!this.sources.audience && meetingId && socket?.connected) socket.emit('oxa:hearing', { meetingId })
  }

  /**
   * Shows the edit at once. One that the server refuses is taken back, with its reason. What somebody was still writing
   * when the next guest came belongs to the visit in which they wrote it.
   */
  readonly edit = async (op: OxaEditOp, args: AnyRecord = {}, visit = this.#visit): Promise<OxaReply> => {
    // Kept from before the request: if the page has moved to another room when the reply comes,
    // the reducer ignores the late actions.
    const { meetingId } = this.store.get()
    this.#editCount += 1
    // The count keeps keys apart when two edits fall in the same millisecond: the fourth ends in
    // 4, the fifth in 5.
    const key = `${Date.now().toString(36)}${this.#editCount}`
    const drop = () => this.#dispatch({ type: 'drop', meetingId, key })
    // An edit for an earlier visit is still sent, but showing it would put it on the next guest's
    // board.
    if (visit.oxaSessionId === this.#visit.oxaSessionId)
      this.#dispatch({ type: 'pending', meetingId, edit: { key, op, args, acked: false } })
    const reply = await this.#ask('oxa:edit', { op, args, ...visit })
    if (reply.ok) {
      this.#dispatch({ type: 'acked', meetingId, key, version: reply.version })
      setTimeout(drop, OXA_EDIT_SETTLE_MS)
      return reply
    }
    drop()
    const reason = workspaceEditErrorText(reply)
    if (reason) toast.error(translate(reason), { duration: EDIT_TOAST_MS })
    return reply
  }

  /**
   * Keeps the store current until the signal aborts. It asks again after each join, because the
   * server's notices are lost while the connection is broken.
   */
  follow(signal: AbortSignal): void {
    const { room, audience } = this.sources
    const stays = createStillWanted(signal)
    const read = () => {
      const { socket, meetingId = '', oxaOn, isConnected, isRoomJoinConfirmed } = room.get()
      const isJoined = audience ? isConnected : isRoomJoinConfirmed
      // What a person may ask of her follows their role.
      return { socket, meetingId, oxaOn, isJoined, role: this.role.get() }
    }
    const facts = createLiveRecord(read())
    const restart = () => {
      const { socket, meetingId, oxaOn, isJoined } = facts.get()
      const stay = stays.begin()
      // Only another room clears the store. After a broken connection in the same room, the old
      // state stays visible until the new sync answers.
      if (meetingId !== this.store.get().meetingId) this.#dispatch({ type: 'reset', meetingId })
      if (!oxaOn) this.#dispatch({ type: 'disabled', meetingId })
      else if (socket && meetingId && isJoined) this.#listen(socket, meetingId, stay)
    }
    facts.subscribe(restart)
    // `subscribe` runs right here, and the function it returns, which ends the subscription,
    // becomes the abort listener.
    signal.addEventListener(
      'abort',
      room.subscribe(() => facts.patch(read())),
    )
    restart()
  }

  #dispatch(action: OxaLiveAction): void {
    this.#store.update((held) => oxaLiveReducer(held, action))
  }

  async #ask(event: RequestName, fields: AnyRecord = {}, waitMs = ANSWER_WAIT_MS): Promise<OxaSyncResult> {
    const { socket, meetingId } = this.sources.room.get()
    if (!socket || !meetingId) return OFFLINE
    // `meetingId` comes last, so no field of the same name can replace it.
    const payload = { ...fields, meetingId }
    if (!this.sources.audience) return emitRoomRequest(socket, event, payload, waitMs)
    if (!socket.connected) return OFFLINE
    // `ok: false` comes first, so an answer without `ok` counts as failed, and no answer at all
    // becomes `timeout`.
    return { ok: false, ...((await sendWithAnswer(socket, event, payload, waitMs)) ?? { code: 'timeout' }) }
  }

  #listen(socket: RoomSocket, meetingId: string, signal: AbortSignal): void {
    // Counts the pushes that a sync answer could undo. If the count is 0 when the sync is sent and
    // 1 when it is answered, the answer is not fresh.
    let pushCount = 0
    // Syncing may start before the listeners are added, since no notice can be handled until this
    // method has returned.
    const sync = this.#startSyncing(meetingId, () => pushCount, signal)
    const on = <Name extends keyof RoomNotices>(name: Name, hear: (notice: RoomNotices[Name]) => void) => {
      socket.on(name, hear as never)
      signal.addEventListener('abort', () => socket.off(name, hear as never))
    }
    const takeChange = (action: OxaLiveAction) => {
      if (action.meetingId === meetingId) pushCount += 1
      this.#dispatch(action)
    }
    on('oxa:state', (data) => takeChange({ type: 'state', meetingId: data.meetingId, data }))
    on('oxa:present', (notice) => takeChange({ ...notice, type: 'present' }))
    // The Viewer has no use for the notices below.
    if (this.sources.audience) return
    on('oxa:workspace', (notice) => this.#dispatch({ ...notice, type: 'workspace' }))
    on('oxa:ask', (notice) => this.#dispatch({ ...notice, type: 'ask' }))
    on('meeting-state:started-at', sync)
    on('meeting-state:chat-message-broadcast', (notice) => {
      // Only messages with a recipient can be her private note; the reducer also checks that she
      // is paused.
      if (notice.message.recipientId) this.#dispatch({ ...notice, type: 'note' })
    })
  }

  /** Asks for the state until an answer comes. Returns a function that asks anew. */
  #startSyncing(meetingId: string, countPushes: () => number, signal: AbortSignal): () => void {
    // One timer shared by all syncs of this stay, so that overlapping ones never leave two retries
    // waiting.
    let retry: ReturnType<typeof setTimeout> | undefined
    const sync = async (attempt: number) => {
      clearTimeout(retry)
      const pushesBefore = countPushes()
      const result = await this.#ask(
        'oxa:sync',
        this.sources.audience ? {} : { timezone: getBrowserTimeZone() },
      )
      if (signal.aborted) return
      // Cleared again, because another sync may have set a retry while this one waited for its
      // answer.
      clearTimeout(retry)
      if (result.ok)
        return this.#dispatch({ type: 'sync', meetingId, result, fresh: countPushes() === pushesBefore })
      if (result.code === 'disabled') return this.#dispatch({ type: 'disabled', meetingId })
      const delayMs = OXA_SYNC_RETRY_DELAYS[attempt]
      // A code of the unsure kind shows as uncertain at once. Other failures do so from the fifth
      // on, when the short delays are used up.
      if (!delayMs || UNSURE_CODES.has(result.code)) this.#dispatch({ type: 'uncertain', meetingId })
      retry = setTimeout(() => void sync(attempt + 1), delayMs ?? OXA_SYNC_SLOW_RETRY_MS)
    }
    // This stops a waiting retry; a request already on its way is stopped by the `aborted` check
    // after its answer.
    signal.addEventListener('abort', () => clearTimeout(retry))
    const start = () => void sync(0)
    start()
    return start
  }
}
