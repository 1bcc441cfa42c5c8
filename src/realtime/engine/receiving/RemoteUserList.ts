import { isSameUid, isTranslationVoiceUid, matchesUid, toUidKey, type MediaUid } from '@protocol/mediaUids'
import { getSdkMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteUser } from '@/realtime/media/MediaClient'
import type { Engine } from '../core/Engine'
import type { RemoteRtcUser } from '../session/RealtimeSession'

const MEDIA_FIELDS = ['hasAudio', 'hasVideo', 'audioTrack', 'videoTrack', 'cameraAnnounced'] as const

/** What the client knows of a user now; a track it does not have stays as it is listed. */
export const mediaOf = ({
  hasAudio,
  hasVideo,
  audioTrack,
  videoTrack,
  cameraAnnounced,
}: RemoteUser): Partial<RemoteRtcUser> => ({
  hasAudio,
  hasVideo,
  ...(cameraAnnounced !== undefined && { cameraAnnounced }),
  ...(!hasAudio && { audioTrack: null }),
  ...(!hasVideo && { videoTrack: null }),
  ...(hasAudio && audioTrack && { audioTrack }),
  ...(hasVideo && videoTrack && { videoTrack }),
})

/** The session's `remoteUsers`. Records are replaced, never changed, and the list stays the same while nothing differs. */
export class RemoteUserList {
  readonly #engine: Engine
  readonly #isVideoHidden: (uid: string) => boolean

  constructor(engine: Engine, isVideoHidden: (uid: string) => boolean) {
    this.#engine = engine
    this.#isVideoHidden = isVideoHidden
  }

  /** Leaves out translation voices, the page itself and its own screen. */
  isListed(uid: MediaUid): boolean {
    const engine = this.#engine
    return (
      !isTranslationVoiceUid(uid) &&
      !matchesUid(uid, engine.localUid()) &&
      !matchesUid(uid, engine.share?.ownUid())
    )
  }

  /** The client's users that belong in the list. */
  present(): RemoteUser[] {
    return this.#engine.client?.remoteUsers.filter(({ uid }) => this.isListed(uid)) ?? []
  }

  /** Lays the changes over the user's record, which is made if there is none. */
  upsertRemoteUser(uid: MediaUid, changes: Partial<RemoteRtcUser> = {}) {
    if (!this.isListed(uid)) return
    const { state } = this.#engine
    const users = state.get().remoteUsers
    const known = users.find((user) => isSameUid(user.uid, uid))
    const blank = { uid, hasAudio: false, hasVideo: false, audioTrack: null, videoTrack: null }
    const user: RemoteRtcUser = { ...blank, ...known, ...changes }
    if (this.#isVideoHidden(toUidKey(uid)) || getSdkMediaStreamTrack(user.videoTrack)?.readyState === 'ended')
      Object.assign(user, { hasVideo: false, videoTrack: null })
    if (known && MEDIA_FIELDS.every((field) => known[field] === user[field])) return
    state.patch({
      remoteUsers: known ? users.map((other) => (other === known ? user : other)) : [...users, user],
    })
  }

  retain(isKept: (uid: string) => boolean) {
    const { state } = this.#engine
    const kept = state.get().remoteUsers.filter(({ uid }) => isKept(toUidKey(uid)))
    if (kept.length < state.get().remoteUsers.length) state.patch({ remoteUsers: kept })
  }
}
