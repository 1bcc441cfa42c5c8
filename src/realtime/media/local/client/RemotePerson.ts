/*
 * Keeps what this client knows of another participant: the flags and tracks that callers read, and
 * behind a getter the link, the chosen stream size and where each track came from. The wish for
 * the sender is worked out from that state together with the subscriptions. Closing ends the link
 * first and then drops both tracks.
 */
import { type ChannelMember, NO_WISH, type Wish } from '@protocol/mediaSignaling'
import type { MediaUid } from '@protocol/mediaUids'
import { VIDEO_STREAM, type RemoteUser, type VideoStreamType } from '../../MediaClient'
import type { MediaType } from '../../tracks'
import type { ReceivedPicture } from '../tracks/ReceivedPicture'
import type { ReceivedSound } from '../tracks/ReceivedSound'
import type { IncomingLink } from './IncomingLink'

interface PersonInNetwork {
  member: ChannelMember
  link: IncomingLink | null
  streamType: VideoStreamType
  /** Over which connection each track came. */
  sources: Partial<Record<MediaType, IncomingLink>>
}

/** One stay of somebody else, and what this client receives of it. */
export class RemotePerson implements RemoteUser {
  readonly uid: MediaUid
  readonly stay: string
  hasAudio = false
  hasVideo = false
  audioTrack: ReceivedSound | undefined
  videoTrack: ReceivedPicture | undefined

  // Private, because pages copy and print these records.
  readonly #network: PersonInNetwork

  constructor(member: ChannelMember) {
    this.uid = member.uid
    this.stay = member.stay
    // Copies the member with both media off, whatever the given record says, which matches
    // hasAudio and hasVideo starting as false.
    this.#network = {
      member: { ...member, audio: 'off', video: 'off' },
      link: null,
      streamType: VIDEO_STREAM.HIGH,
      sources: {},
    }
  }

  get network() {
    return this.#network
  }

  hasMedia = (media: MediaType) => (media === 'audio' ? this.hasAudio : this.hasVideo)

  trackOf = (media: MediaType) => (media === 'audio' ? this.audioTrack : this.videoTrack)

  /** What to ask the other page for, given which media are subscribed to. */
  wishFor(media: ReadonlySet<MediaType>): Wish {
    const { streamType, member } = this.#network
    // LOW counts only while the member offers a low stream; otherwise the wish for video is still
    // 'high'.
    const isLow = streamType === VIDEO_STREAM.LOW && member.hasLowStream
    const video = isLow ? 'low' : 'high'
    return { audio: media.has('audio'), video: media.has('video') ? video : NO_WISH.video }
  }

  close() {
    this.#network.link?.close()
    this.#network.link = null
    this.dropTrack('audio')
    this.dropTrack('video')
  }

  dropTrack(media: MediaType) {
    // Must come before the field is cleared below, because trackOf reads that field.
    this.trackOf(media)?.close()
    // Builds a new record, so a reference to the earlier one keeps its entries.
    this.#network.sources = { ...this.#network.sources, [media]: undefined }
    if (media === 'audio') this.audioTrack = undefined
    else this.videoTrack = undefined
  }
}
