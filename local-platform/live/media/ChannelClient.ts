import type { Namespace, Socket } from 'socket.io'
import type {
  JoinRequest,
  MediaNews,
  MediaRequests,
  MediaRole,
  SentMedia,
  Wish,
} from '@protocol/mediaSignaling'
import type { MediaUid } from '@protocol/mediaUids'
import type { GuestTraffic } from '../rooms/GuestTraffic'
import type { MediaRights } from './MediaRights'
import type { MediaTokenContent } from './tokens'

export type MediaSocket = Socket<MediaRequests, MediaNews>
export type MediaSockets = Namespace<MediaRequests, MediaNews>

/** One client in one channel, from its join until it has left. */
export interface ChannelClient {
  readonly stay: string
  readonly uid: MediaUid
  readonly mode: JoinRequest['mode']
  role: MediaRole
  token: MediaTokenContent
  /** Null while its person has no place in the room: the others then do not know of it, nor it of them. */
  rights: MediaRights | null
  /** Since when it hears all that it hears now. */
  hearsSince: number
  sent: SentMedia
  /** What this client wants of the others, by their stays. */
  readonly wishes: Map<string, Wish>
  /** What others send this client to connect to it. */
  readonly handshakes: GuestTraffic
  /** Null while the connection is lost. */
  socket: MediaSocket | null
  /** Cancel the timers of a lost seat, and of the token. */
  dropLostClient?: () => void
  dropTokenDates?: () => void
}
