import { useSyncExternalStore } from 'react'
import type { OxaCard, OxaCardStatus, OxaDecision } from '@protocol/oxa/records'
import { createSignal } from '@/lib/live/Live'
import { getServerNow } from '@/realtime/room/socket/serverClock'

const OXA_CONFIRM_SEND_LIMIT = 1_000
const OXA_CONFIRM_RECHECK_MS = 45_000
const OXA_CONFIRM_ERROR_RECHECK_MS = 4_000

/** The state of sending a decision on a card. Several copies of a card on the page share it. */
export type ConfirmCardSendState =
  | { phase: 'sending' | 'accepted'; decision: OxaDecision; at: number }
  | { phase: 'error'; message: string | undefined; at: number }
  | { phase: 'ended'; outcome: Pick<OxaCard, 'result' | 'resultLine'> & { status: OxaCardStatus } }

/** Sends a decision on a card. It may reject. */
export type DecideOnCard = (
  confirmId: string,
  decision: OxaDecision,
) => Promise<{ ok: boolean; message?: string }>

const states = new Map<string, ConfirmCardSendState>()
const changed = createSignal()

export function setConfirmCardSendState(confirmId: string, state: ConfirmCardSendState): void {
  states.delete(confirmId)
  states.set(confirmId, state)
  const [oldest] = states.keys()
  if (oldest !== undefined && states.size > OXA_CONFIRM_SEND_LIMIT) states.delete(oldest)
  changed.emit()
}

/** The send state of a card, shared by all copies of it on the page. */
export const useConfirmCardSendState = (confirmId: string | null | undefined): ConfirmCardSendState | null =>
  useSyncExternalStore(changed.subscribe, () => states.get(confirmId ?? '') ?? null)

/** Sends a decision and keeps its answer, unless the card has moved on meanwhile. */
export async function decideOnCard(confirmId: string, decision: OxaDecision, onDecide: DecideOnCard) {
  const sending = { phase: 'sending', decision, at: getServerNow() } as const
  setConfirmCardSendState(confirmId, sending)
  const answer = await onDecide(confirmId, decision).catch(() => null)
  if (states.get(confirmId) !== sending) return
  setConfirmCardSendState(
    confirmId,
    answer?.ok
      ? { ...sending, phase: 'accepted' }
      : { phase: 'error', message: answer?.message, at: getServerNow() },
  )
}

/**
 * A card that stays "pending" after this page's decision is hidden at this time. 0 if nothing was
 * decided here.
 */
export function confirmCardRecheckAt(card: OxaCard | null | undefined): number {
  const state = card?.status === 'pending' ? states.get(card.confirmId) : undefined
  if (!state || state.phase === 'ended') return 0
  if (state.phase === 'error') return state.at + OXA_CONFIRM_ERROR_RECHECK_MS
  return (card?.expiresAt || state.at) + OXA_CONFIRM_RECHECK_MS
}
