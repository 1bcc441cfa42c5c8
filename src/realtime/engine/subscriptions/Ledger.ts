import type { MediaType } from '@/realtime/media/tracks'
import type { Media, PlanMemory } from './planner'

/** What is known of one remote client for one stay in the channel. */
export interface Remote {
  readonly uid: string
  readonly published: Media
  readonly subscribed: Media
  /** Grows when a publication ends, so that a late result can be told from a current one. */
  readonly generation: Record<MediaType, number>
  /** Began to send sound during the call; this sound is subscribed before everything else. */
  isArrival: boolean
  /** The network may still hold the picture although `subscribed` says no. */
  isVideoHeld: boolean
  /** The picture is being subscribed again, until a track arrives. */
  videoRecovery: { attempts: number; startedAt: number } | null
  /** Repairs by the watchdogs that are under way. */
  readonly repairs: Partial<Record<MediaType, Promise<boolean>>>
}

/** Who sends what and what is received, for one connection. A reset replaces the whole ledger. */
export class Ledger {
  readonly remotes = new Map<string, Remote>()
  readonly speakers = new Map<string, { score: number; lastActiveAt: number }>()
  memory: PlanMemory = { rotation: { uids: [], rotatedAt: 0 }, servedAt: new Map(), highSpeaker: null }
  evictions = 0
  subscribeFailures = 0
  lastError: string | null = null

  /** The remote's record, made at its first mention. */
  open(uid: string): Remote {
    const remote = this.remotes.get(uid) ?? {
      uid,
      published: { audio: false, video: false },
      subscribed: { audio: false, video: false },
      generation: { audio: 0, video: 0 },
      isArrival: false,
      isVideoHeld: false,
      videoRecovery: null,
      repairs: {},
    }
    this.remotes.set(uid, remote)
    return remote
  }

  forget(uid: string) {
    this.remotes.delete(uid)
    this.speakers.delete(uid)
    const servedAt = new Map(this.memory.servedAt)
    if (servedAt.delete(uid)) this.memory = { ...this.memory, servedAt }
  }

  /** Take it before a wait. It tells whether the remote and these publications are still the same. */
  guard(remote: Remote, ...media: MediaType[]): () => boolean {
    const before = { ...remote.generation }
    return () =>
      this.remotes.get(remote.uid) === remote &&
      media.every((type) => remote.generation[type] === before[type])
  }

  noteAudioSubscribed(remote: Remote) {
    remote.subscribed.audio = true
    remote.isArrival = false
    this.memory = { ...this.memory, servedAt: new Map(this.memory.servedAt).set(remote.uid, Date.now()) }
  }

  /** Remotes of whom anything is received. */
  subscribed(): Remote[] {
    return [...this.remotes.values()].filter(({ subscribed }) => subscribed.audio || subscribed.video)
  }
}
