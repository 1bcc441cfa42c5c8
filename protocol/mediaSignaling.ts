import type { MediaUid } from './mediaUids'

/*
 * How pages find each other's sound and picture without the vendor's network. The platform knows who is in a channel,
 * what they send and who wants it; sound and picture themselves flow from page to page. Every message carries a whole
 * state instead of a change, so one that is repeated or comes late does no harm.
 */

/** The App ID in media tokens that tells pages to use this machine's media network. */
export const LOCAL_MEDIA_APP_ID = 'halvo-local-media'

/** The socket namespace of the media network; each client has a connection of its own there. */
export const MEDIA_NAMESPACE = '/media'

/** Pages ask here whether a test wants something of theirs to fail. Below the API's address. */
export const MEDIA_FAULTS_PATH = '/media/faults'

export type MediaRole = 'host' | 'audience'

/** "muted" and "disabled" are published, but neither heard nor seen; "disabled" has also let go of the device. */
export type SendState = 'off' | 'on' | 'muted' | 'disabled'

export interface SentMedia {
  audio: SendState
  video: SendState
  hasLowStream: boolean
}

/** Somebody in the channel as others may know them. */
export interface ChannelMember extends SentMedia {
  /** The id of this stay in the channel. Somebody who leaves and comes back gets another. */
  stay: string
  uid: MediaUid
  /** The connection is gone, and there is still time for it to come back. */
  isLost: boolean
}

/** What one member receives from another. */
export interface Wish {
  audio: boolean
  video: 'off' | 'high' | 'low'
}

export const NO_WISH: Wish = { audio: false, video: 'off' }

export interface JoinRequest extends SentMedia {
  appId: string
  channel: string
  token: string | null
  uid: MediaUid | null
  /** In a "live" channel nobody sees the audience. */
  mode: 'live' | 'rtc'
  role: MediaRole
  /** Set by a client that comes back after its connection was lost. */
  stay?: string
}

export interface JoinedChannel {
  stay: string
  uid: MediaUid
  members: ChannelMember[]
  /** The platform's time, which captions are dated by. */
  now: number
}

export type MediaAnswer<Content = object> = ({ ok: true } & Content) | MediaRefusal

export interface MediaRefusal {
  ok: false
  code: string
  message: string
}

/** One step of two pages that connect to each other; `link` tells a new connection from an older one. */
export interface Handshake {
  link: string
  description?: { type: 'offer' | 'answer'; sdp?: string }
  candidate?: RTCIceCandidateInit | null
}

type Answered<Request, Content = object> = (
  request: Request,
  answer: (answer: MediaAnswer<Content>) => void,
) => void

/** From a client to the platform. */
export interface MediaRequests {
  join: Answered<JoinRequest, JoinedChannel>
  leave: (answer: () => void) => void
  'renew-token': Answered<{ token: string }>
  'set-role': Answered<{ role: MediaRole }>
  /** Answered after the others were told. */
  send: Answered<SentMedia>
  receive: Answered<{ from: string; wish: Wish }>
  handshake: (to: string, step: Handshake) => void
}

export type PutOutReason = 'UID_BANNED' | 'TOKEN_EXPIRE'

/** From the platform to a client. */
export interface MediaNews {
  member: (member: ChannelMember) => void
  left: (stay: string, reason: 'Quit' | 'ServerTimeOut' | 'BecomeAudience') => void
  /**
   * What somebody wants to receive from this client from now on. Null means that they have left,
   * and the connection to them ends.
   */
  wanted: (by: string, wish: Wish | null) => void
  handshake: (from: string, step: Handshake) => void
  token: (state: 'will-expire' | 'did-expire') => void
  'put-out': (reason: PutOutReason) => void
  'stream-message': (uid: MediaUid, message: ArrayBuffer) => void
  exception: (exception: { code: number; msg: string; uid: MediaUid }) => void
  fallback: (uid: MediaUid, change: 'fallback' | 'recover') => void
  /** Whether a test has asked for faults that pages have to simulate. */
  faults: (isArmed: boolean) => void
}

/** What a page does that a test can make fail, as `{ "switch": "media.subscribe", … }`. */
type FailingOperation =
  | 'join'
  | 'publish'
  | 'unpublish'
  | 'subscribe'
  | 'setMuted'
  | 'setClientRole'
  | 'renewToken'
  | 'effect'

export interface MediaFault {
  code?: string
  message?: string
  delayMs?: number
  /** Never settles. */
  never?: boolean
  /** For effects only. */
  problem?: 'incompatible' | 'loaderror' | 'overload' | 'no-frames'
}

export interface FaultQuestion {
  on: FailingOperation
  uid?: MediaUid | null
  channel?: string | null
  effect?: 'noise-suppression' | 'background' | 'touch-up'
  /** "incompatible" shows when an effect is loaded, the other problems when it runs. */
  moment?: 'load' | 'run'
}
