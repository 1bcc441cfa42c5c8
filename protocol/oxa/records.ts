/** How the assistant speaks, and what is kept of her conversations and of the meetings she attended. */
import type { OxaWorkspace, OxaWorkspaceView } from './workspace'

export type OxaVars = Readonly<Record<string, string | number | null | undefined>>

/** An English sentence, or one with placeholders and their values. Each page translates it where it is shown. */
export type OxaLine = string | { text: string; vars?: OxaVars | null }

export type OxaDecision = 'confirm' | 'cancel'

export type OxaCardStatus =
  | 'pending'
  | 'done'
  | 'failed'
  | 'partial'
  | 'cancelled'
  | 'expired'
  | 'replaced'
  | 'unanswered'

/** An action that waits for a person's go-ahead, and later its outcome. */
export interface OxaCard {
  type: 'confirm'
  confirmId: string
  status: OxaCardStatus
  expiresAt?: number
  title?: string
  titleVars?: OxaVars | null
  lines?: readonly OxaLine[]
  /** Shown as it is, with its line breaks. */
  detail?: string
  result?: string
  resultLine?: OxaLine | null
}

/** The request that a message of the assistant answers. */
export interface OxaRequest {
  /** Empty after its message was deleted. */
  text: string
  source: 'voice' | 'chat'
  by?: string
  /** The chat message with the request. */
  messageId?: string
}

/** The assistant's part of a chat message. */
export interface OxaMessagePart {
  request?: OxaRequest | null
  line?: OxaLine | null
  cards?: readonly OxaCard[]
  /** The workspace views that she made or changed. */
  made?: readonly { view: OxaWorkspaceView; id?: string | null }[]
  kind?: string
}

/** The meeting or the recording that a conversation is about. */
export interface OxaAbout {
  oxaSessionId?: string
  recordingId?: string
  name: string
}

export interface OxaStep {
  text: string
  vars?: OxaVars | null
  done: boolean
}

/** One turn of a conversation. */
export interface OxaChatMessage {
  role: 'user' | 'oxa'
  text: string
  at?: string
  steps?: readonly OxaStep[]
  oxa?: OxaMessagePart
}

export interface OxaPendingAction extends Pick<OxaCard, 'title' | 'titleVars' | 'lines' | 'detail'> {
  id: string
  expiresAt?: string | number
}

/** One line of the list of conversations. */
export interface OxaConversationDigest {
  id: string
  title: string
  about: OxaAbout | null
  lastMessageAt: string
}

export interface OxaConversation extends OxaConversationDigest {
  messages: readonly OxaChatMessage[]
  pendingAction: OxaPendingAction | null
}

export interface OxaStepEvent {
  type: 'step'
  /** "thinking" says only that she is still at it. */
  kind?: string
  text?: string
  vars?: OxaVars | null
}

export interface OxaDoneEvent {
  type: 'done'
  reply?: OxaChatMessage
  conversation?: { id: string; about: OxaAbout | null }
  pendingAction?: OxaPendingAction | null
}

/** One event of a streamed answer. */
export type OxaChatStreamEvent =
  | OxaStepEvent
  | OxaDoneEvent
  | { type: 'error'; message?: string; code?: string }

export type OxaCommandOutcome =
  | 'done'
  | 'partial'
  | 'declined'
  | 'unanswered'
  | 'failed'
  | 'waiting'
  | 'running'
  | 'unconfirmed'

/** One request that the assistant handled in a meeting. */
export interface OxaCommand {
  /** "dm" is a private request, "ui" an action started from the interface. */
  source: 'voice' | 'chat' | 'pill' | 'dm' | 'ui'
  askerName: string
  at: string | number
  text: string
  steps?: readonly OxaLine[]
  result?: string
  resultLine?: OxaLine | null
  outcome: OxaCommandOutcome
}

export interface OxaActionItem {
  id?: string
  text: string
  owner?: string
  due?: string
  done?: boolean
}

export interface OxaRecap {
  title?: string
  summary?: string
  decisions?: readonly string[]
  actionItems?: readonly OxaActionItem[]
  openQuestions?: readonly string[]
  highlights?: readonly string[]
}

/** One meeting that the assistant attended, from her joining to her leaving. */
export interface OxaSessionRecap {
  id: string
  meetingId: string
  sessionId: string
  /** The session id was generated afterwards. `sessionIdSnapshot` then names the meeting. */
  sessionIdSynthetic?: boolean
  sessionIdSnapshot?: string
  roomName: string
  startedAt: string
  endedAt?: string | null
  status: 'active' | 'ended'
  recapPending?: boolean
  invitedByName?: string
  commands?: readonly OxaCommand[]
  workspace?: Partial<OxaWorkspace> | null
  recap?: OxaRecap | null
}

/** One line of an account's list of recaps. */
export interface OxaRecapDigest {
  id: string
  /** The meeting id, a colon and the session id. */
  meetingKey: string
  title: string
  roomName: string
  startedAt: string
  summary: string
  decisions: number
  actionItems: number
}
