/** What a word after an exclamation mark asks of the host's Studio. */
export type ChatCommand =
  | { type: 'effect'; value: 'confetti' | 'fireworks' | 'hearts' }
  | { type: 'show'; value: 'poll' | 'qa' }
  | { type: 'overlay'; value: 'price_tracker' | 'nft_showcase' | 'leaderboard' }

/** Sent on the window for each new message to everybody; its detail is `{ message: { text } }`. */
export const CHAT_MESSAGE_EVENT = 'chatMessage'

const COMMANDS = new Map<string, ChatCommand>([
  ['!confetti', { type: 'effect', value: 'confetti' }],
  ['!celebrate', { type: 'effect', value: 'confetti' }],
  ['!fireworks', { type: 'effect', value: 'fireworks' }],
  ['!hearts', { type: 'effect', value: 'hearts' }],
  ['!poll', { type: 'show', value: 'poll' }],
  ['!qa', { type: 'show', value: 'qa' }],
  ['!question', { type: 'show', value: 'qa' }],
  ['!price', { type: 'overlay', value: 'price_tracker' }],
  ['!rly', { type: 'overlay', value: 'price_tracker' }],
  ['!nft', { type: 'overlay', value: 'nft_showcase' }],
  ['!leaderboard', { type: 'overlay', value: 'leaderboard' }],
])

/** The command that a message begins with; null for none. */
export const parseChatCommand = (text: string): ChatCommand | null =>
  COMMANDS.get(text.trim().toLowerCase().split(/\s/)[0] ?? '') ?? null
