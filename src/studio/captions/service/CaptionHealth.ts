import type { CaptionAge, CaptionHealthRecord } from '@protocol/room/captions'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'

/** For this long after a caption, the page ignores reports that captions are missing. */
const TRUST_OWN_CAPTION_MS = 3_000

type Report = Pick<CaptionHealthRecord, 'status' | 'agentId'>

/** What the room says about the captions of one channel in one session. */
export class CaptionHealth implements Live<Report> {
  readonly #report = createLiveRecord<Report>({ status: 'waiting', agentId: null })
  readonly #subject: Pick<CaptionHealthRecord, 'channelName' | 'sessionId'>
  #lastCaptionAt: number | null = null

  readonly get = this.#report.get
  readonly subscribe = this.#report.subscribe

  constructor(channelName: string, sessionId: string) {
    this.#subject = { channelName, sessionId }
  }

  /** Call whenever a caption arrives. */
  readonly noteCaption = (): void => {
    this.#lastCaptionAt = Date.now()
    this.#report.patch({ status: 'live' })
  }

  /** Subscribes and answers the room's questions, until the signal aborts. `enabled`: this person reads captions. */
  follow(socket: RoomSocket, enabled: boolean, signal: AbortSignal): void {
    // Counts subscriptions and reports. An answer is ignored if anything has come after its
    // request.
    let latest = 0
    const subscribe = () => {
      const asked = ++latest
      socket.emit('caption-health:subscribe', { ...this.#subject, enabled }, (record) => {
        if (asked === latest && !signal.aborted && this.#concerns(record)) this.#apply(record)
      })
    }
    const onStatus = (record: CaptionHealthRecord) => {
      if (!this.#concerns(record)) return
      latest += 1
      this.#apply(record)
    }
    const onObserve = (record: CaptionHealthRecord, answer?: (age: CaptionAge) => void) => {
      if (this.#concerns(record)) answer?.({ ...this.#subject, ageMs: this.#ageMs() })
    }
    socket.on('caption-health:status', onStatus)
    socket.on('caption-health:observe', onObserve)
    socket.on('handoff:promoted', subscribe)
    signal.addEventListener('abort', () => {
      socket.off('caption-health:status', onStatus)
      socket.off('caption-health:observe', onObserve)
      socket.off('handoff:promoted', subscribe)
    })
    subscribe()
  }

  #ageMs = () => (this.#lastCaptionAt === null ? null : Date.now() - this.#lastCaptionAt)

  #concerns = (record?: CaptionHealthRecord) =>
    record?.channelName === this.#subject.channelName && record.sessionId === this.#subject.sessionId

  #apply({ status, agentId }: CaptionHealthRecord) {
    const isOutdated = status === 'waiting' && (this.#ageMs() ?? Infinity) < TRUST_OWN_CAPTION_MS
    this.#report.patch(isOutdated ? { agentId } : { agentId, status })
  }
}
