import { type AnyRecord, recordOf } from '@protocol/fields'
import type { OxaAssistantState, OxaRoomNotices, OxaSyncResult } from '@protocol/oxa/live'
import type { OxaCard } from '@protocol/oxa/records'
import type { OxaPresentedPayload, OxaWorkspace } from '@protocol/oxa/workspace'
import type { ChatRecord } from '@protocol/room/records'

/** An edit of this person that is shown before the server's workspace holds it. */
export interface OxaPendingEdit {
  key: string
  op: string
  args: AnyRecord
  acked: boolean
  /** The first workspace version that holds it, once the server has said so. */
  version?: number
}

/** What a page knows of the assistant in its room. */
export interface OxaLiveState {
  meetingId: string
  enabled: boolean
  /** The server has answered or pushed at least once. */
  known: boolean
  /** The last sync got no usable answer. */
  uncertain: boolean
  available: boolean
  unavailableReason: string | null
  leftReason: string | null
  canCommand: boolean
  /** Null while she is not in the room. */
  state: OxaAssistantState | null
  presented: OxaPresentedPayload | null
  ask: OxaCard | null
  /** Her private message to this person, while she is paused. */
  note: ChatRecord | null
  workspace: OxaWorkspace | null
  workspaceSessionId: string | null
  pending: readonly OxaPendingEdit[]
}

export type OxaLiveAction = { meetingId: string } & (
  | { type: 'reset' | 'disabled' | 'uncertain' }
  /** `fresh`: no notice came while the answer was on its way. */
  | { type: 'sync'; result: OxaSyncResult; fresh: boolean }
  | { type: 'state'; data: OxaRoomNotices['oxa:state'] }
  | { type: 'workspace'; oxaSessionId?: string; workspace: OxaWorkspace }
  | { type: 'present'; presented: OxaPresentedPayload | null }
  | { type: 'ask'; card: OxaCard }
  | { type: 'note'; message: ChatRecord }
  | { type: 'pending'; edit: OxaPendingEdit }
  | { type: 'acked'; key: string; version?: number }
  | { type: 'drop'; key: string }
)

const NO_WORKSPACE = { workspace: null, workspaceSessionId: null, presented: null, pending: [] }
const NO_VISIT = { ...NO_WORKSPACE, state: null, ask: null, note: null }

export const OXA_OFF: OxaLiveState = {
  ...NO_VISIT,
  meetingId: '',
  enabled: false,
  known: false,
  uncertain: false,
  available: false,
  unavailableReason: null,
  leftReason: null,
  canCommand: false,
}

const HEARD_FROM = { enabled: true, known: true, uncertain: false }
const AVAILABLE = { available: true, unavailableReason: null }

/** A card that has ended never waits again, nor does the outcome of an earlier one take the place of one that waits. */
function mergeCard(held: OxaCard | null, card: OxaCard | null): OxaCard | null {
  if (!held || !card) return card
  const isSame = card.confirmId === held.confirmId
  if (card.status === 'pending') return isSame ? held : card
  return isSame || held.status !== 'pending' ? card : held
}

function withWorkspace(held: OxaLiveState, sessionId: string | null, workspace?: OxaWorkspace | null) {
  if (!workspace) return held
  const isOlder = sessionId === held.workspaceSessionId && workspace.version < (held.workspace?.version ?? 0)
  return isOlder ? held : { ...held, workspace, workspaceSessionId: sessionId }
}

function withState(held: OxaLiveState, state: OxaAssistantState): OxaLiveState {
  const isSameVisit = state.oxaSessionId === held.state?.oxaSessionId
  const holdsOtherWorkspace = held.workspace !== null && held.workspaceSessionId !== state.oxaSessionId
  return {
    ...held,
    ...(holdsOtherWorkspace && NO_WORKSPACE),
    ...HEARD_FROM,
    state,
    leftReason: null,
    note: state.paused && isSameVisit ? held.note : null,
  }
}

function synced(before: OxaLiveState, result: OxaSyncResult, isFresh: boolean): OxaLiveState {
  const held = { ...before, ...HEARD_FROM, canCommand: result.canCommand === true }
  const { active, available = false, reason, state, presented, ask, workspace } = result
  if (!active || !state)
    return { ...held, ...(isFresh && NO_VISIT), available, unavailableReason: reason ?? null }
  const { oxaSessionId } = state
  if (!isFresh)
    return oxaSessionId === held.state?.oxaSessionId ? withWorkspace(held, oxaSessionId, workspace) : held
  const taken = {
    ...withState(held, state),
    ...AVAILABLE,
    ...(presented !== undefined && { presented }),
    ...(ask !== undefined && { ask: mergeCard(held.ask, ask) }),
  }
  return withWorkspace(taken, oxaSessionId, workspace)
}

function pushedState(held: OxaLiveState, data: OxaRoomNotices['oxa:state']): OxaLiveState {
  if (!data.active)
    return { ...held, ...NO_VISIT, ...HEARD_FROM, ...AVAILABLE, leftReason: data.reason || 'left' }
  const { meetingId: _, active: __, ...state } = data
  return withState(held, state)
}

/** The state after an answer, a push or an own edit. Whatever is about another room changes nothing. */
export function oxaLiveReducer(held: OxaLiveState, action: OxaLiveAction): OxaLiveState {
  if (action.type === 'reset') return { ...OXA_OFF, meetingId: action.meetingId }
  if (action.meetingId !== held.meetingId) return held
  switch (action.type) {
    case 'disabled':
      return { ...held, ...NO_VISIT, enabled: false, uncertain: false }
    case 'uncertain':
      return { ...held, uncertain: true }
    case 'sync':
      return synced(held, action.result, action.fresh)
    case 'state':
      return pushedState(held, action.data)
    case 'workspace': {
      const sessionId = action.oxaSessionId ?? held.state?.oxaSessionId ?? null
      const isOfOtherVisit = held.state && sessionId !== held.state.oxaSessionId
      return isOfOtherVisit ? held : withWorkspace(held, sessionId, action.workspace)
    }
    case 'present':
      return { ...held, presented: action.presented ?? null }
    case 'ask':
      return { ...held, ask: mergeCard(held.ask, action.card) }
    case 'note': {
      const isWanted = held.state?.paused && recordOf(action.message.oxa).kind === 'paused'
      return isWanted ? { ...held, note: action.message } : held
    }
    case 'pending':
      return { ...held, pending: [...held.pending, action.edit] }
    case 'acked': {
      const { key, version } = action
      const pending = held.pending.map((edit) =>
        edit.key === key ? { ...edit, acked: true, version } : edit,
      )
      return { ...held, pending }
    }
    case 'drop':
      return { ...held, pending: held.pending.filter(({ key }) => key !== action.key) }
    default:
      return held
  }
}
