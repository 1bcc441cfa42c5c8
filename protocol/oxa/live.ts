/** The assistant in a live room, as the room's socket tells of her. */
import type { OxaCard, OxaDecision, OxaVars } from './records'
import type { OxaToolRequest } from './tools'
import type { OxaPresentedPayload, OxaWorkspace } from './workspace'

/** Her participant id in a room's chat. */
export const OXA_PARTICIPANT_ID = 'oxa'
/** The longest request that can be typed to her. */
export const OXA_LONGEST_REQUEST = 1_000

/** What she is doing, while she is in the room. */
export interface OxaAssistantState {
  /** New each time she joins. */
  oxaSessionId: string
  paused: boolean
  /** Transcription is off: she only reads the chat. */
  deaf: boolean
  /** Guests sit in breakout rooms: she takes no notes of what is said without them. */
  guestsApart: boolean
  mood: string
  caption?: string
  captionVars?: OxaVars | null
  /** "auto" when the room's auto-join brought her. */
  invitedByName?: string
}

/** A refusal carries its reason in both `code` and `error`. */
export interface OxaReply {
  ok: boolean
  code?: string
  error?: string
  /** Why a decision was not taken, for the card to show. */
  message?: string
  /** Of an edit: the first workspace version that holds it. */
  version?: number
}

export interface OxaSyncResult extends OxaReply {
  active?: boolean
  available?: boolean
  reason?: string | null
  canCommand?: boolean
  state?: OxaAssistantState | null
  presented?: OxaPresentedPayload | null
  ask?: OxaCard | null
  workspace?: OxaWorkspace | null
}

interface Ask<Payload = unknown, Answer = OxaReply> {
  payload: { meetingId: string } & Payload
  answer: Answer
}

/** Names her visit that the page shows. The next guest's visit may have begun while a request was on its way. */
interface OfVisit {
  oxaSessionId?: string
}

export interface OxaRoomRequests {
  'oxa:sync': Ask<{ timezone?: string }, OxaSyncResult>
  'oxa:invite': Ask
  'oxa:dismiss': Ask
  'oxa:pause': Ask
  'oxa:resume': Ask
  'oxa:command': Ask<OfVisit & { text: string }>
  'oxa:confirm': Ask<{ confirmId: string; decision: OxaDecision }>
  'oxa:edit': Ask<OfVisit & { op: string; args: Record<string, unknown> }>
  /** Somebody has begun to speak to her. */
  'oxa:hearing': Ask<unknown, void>
}

export interface OxaRoomNotices {
  'oxa:state': { meetingId: string } & (
    | ({ active: true } & OxaAssistantState)
    | { active: false; reason?: string }
  )
  'oxa:workspace': { meetingId: string; oxaSessionId?: string; workspace: OxaWorkspace }
  'oxa:present': { meetingId: string; presented: OxaPresentedPayload | null }
  'oxa:ask': { meetingId: string; card: OxaCard }
  /** These two go to one host's page, which acknowledges with an `OxaActionResult`. */
  'oxa:execute': OxaToolRequest
  'oxa:look': OxaToolRequest
}
