import type {
  OxaAbout,
  OxaChatMessage,
  OxaConversation,
  OxaPendingAction,
  OxaVars,
} from '@protocol/oxa/records'
import type { Caller } from '../../accounts/users/callers'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { MeetingFacts } from './meetingFacts'
import type { Writer } from './writer'

/**
 * An action of the assistant that waits for a confirmation. Pages only get the card that describes
 * it.
 */
export type Deed =
  | { kind: 'create-room'; name: string }
  | { kind: 'schedule'; title: string; startMs: number; minutes: number; zone: string }

interface Proposal {
  deed: Deed
  card: Omit<OxaPendingAction, 'id' | 'expiresAt'>
}

/** A conversation belongs to the person who had it, never to their workspace. */
export interface Conversation {
  title: string
  about: OxaAbout | null
  messages: readonly OxaChatMessage[]
  pending: (Proposal & { id: string; expiresAt: number }) | null
  lastMessageAt: string
  /** The page's id for the question that was answered last. */
  lastQuestionId?: string
  /** The action that was decided last by its buttons, and what came of it. */
  decided?: { actionId: string; ok: boolean; reply: OxaChatMessage }
}

export const CONVERSATIONS = recordKind<Conversation>('oxa-conversation', [
  ['ownerId', 'lastMessageAt'],
  ['ownerId', 'lastQuestionId'],
])

/** One message, with all that its answer may draw on. */
export interface OxaQuestion {
  platform: Platform
  caller: Caller
  text: string
  zone: string
  /** The meeting that the conversation is about. */
  meeting: MeetingFacts | null
  writer: Writer
}

export interface Answer {
  /** Markdown. */
  text: string
  steps?: readonly { text: string; vars?: OxaVars }[]
  proposal?: Proposal
}

/** One kind of request that the assistant understands. If several fit a message, the first one answers. */
export interface Skill {
  words: RegExp
  answer: (question: OxaQuestion, groups: Record<string, string | undefined>) => Answer
}

/** Somebody's words inside an answer: on one line, and never read as markdown. */
export const plain = (words: string) => words.replace(/\s+/g, ' ').replace(/[\\`*_[\]<>|#~!&]/g, '\\$&')

/** A markdown list. */
export const bullets = (lines: readonly string[]) => lines.map((line) => `- ${line}`).join('\n')

export function showConversation(conversation: Stored<Conversation>): OxaConversation {
  const { id, title, about, messages, pending, lastMessageAt } = conversation
  const pendingAction = pending && { ...pending.card, id: pending.id, expiresAt: pending.expiresAt }
  return { id, title, about, messages, pendingAction, lastMessageAt }
}
