import type { RoomRequestName } from './events'

/** About how many characters of JSON a socket event may carry, unless the table below names another limit. */
export const USUAL_EVENT_SIZE = 32_000

/** The events that carry more. The platform refuses a larger one with the reason "too_large" before any work. */
export const EVENT_SIZES: Readonly<Partial<Record<RoomRequestName | (string & {}), number>>> = {
  'meeting-state:chat-message': 100_000,
  'meeting-state:message-edit': 100_000,
  'meeting-state:element-add': 2_000_000,
  'meeting-state:element-update': 500_000,
  'meeting-state:element-runtime': 500_000,
  'meeting-state:scene-change': 500_000,
  'meeting-state:brand-kit-update': 256_000,
  'meeting-state:prompter-sync': 256_000,
  'meeting-state:annotation-start': 256_000,
  'meeting-state:contract-signature': 500_000,
  'meeting-state:contract-update': 256_000,
  'breakout:add-rooms': 256_000,
  'admit-all-participants': 256_000,
  // For the media network. A session description lists every codec, which takes about 8,000
  // characters. One of 80,000 freezes a browser for seconds.
  handshake: 24_000,
}
