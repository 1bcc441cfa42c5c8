import { isTranslationVoiceUid } from '@protocol/mediaUids'
import type { Listeners } from '@/realtime/media/Listeners'
import type { MediaClientEvents, RemoteUser } from '@/realtime/media/MediaClient'
import type { MediaType } from '@/realtime/media/tracks'
import { NativeAudioTrack, type NativeVideoTrack } from './nativeTracks'
import { RemoteVideo } from './RemoteVideo'
import { TranslationPlayback } from './TranslationPlayback'

/** What a user's record needs of its client. */
export interface UserHost {
  readonly events: Listeners<MediaClientEvents>
  readonly ownShareUid: number | null
  /** Shared screens keep their last picture. */
  readonly isShareFrozen: boolean
  /** The session under which the engine takes calls for this user now; null while it takes none. */
  liveSessionOf(user: NativeRemoteUser): number | null
  isPresent(user: NativeRemoteUser): boolean
}

/** Somebody else in the channel, as the phone's engine tells of them. */
export class NativeRemoteUser implements RemoteUser {
  readonly uid: number
  readonly video: RemoteVideo
  /** Only a translated voice has one. */
  readonly translation: TranslationPlayback | null
  hasAudio = false
  hasVideo = false
  cameraAnnounced = false
  audioTrack: NativeAudioTrack | undefined
  videoHandle: NativeVideoTrack | undefined
  readonly #host: UserHost

  constructor(uid: number, host: UserHost) {
    this.uid = uid
    this.#host = host
    this.video = new RemoteVideo(this, host)
    this.translation = isTranslationVoiceUid(uid)
      ? new TranslationPlayback(uid, () => host.liveSessionOf(this), host.events)
      : null
  }

  get videoTrack(): NativeVideoTrack | undefined {
    return this.hasVideo && this.video.isSubscribed ? this.videoHandle : undefined
  }

  openAudio(): NativeAudioTrack {
    return (this.audioTrack ??= new NativeAudioTrack(this.uid, this.translation))
  }

  setPublished(type: MediaType, isPublished: boolean) {
    const field = type === 'audio' ? 'hasAudio' : 'hasVideo'
    if (this[field] === isPublished) return
    this[field] = isPublished
    this.#host.events.tell(isPublished ? 'user-published' : 'user-unpublished', this, type)
  }

  announceCamera(isAnnounced: boolean) {
    if (this.cameraAnnounced === isAnnounced) return
    this.cameraAnnounced = isAnnounced
    this.#host.events.tell('user-info-updated', this.uid, 'camera-announced')
  }

  close() {
    this.translation?.close()
    this.videoHandle?.close()
  }
}
