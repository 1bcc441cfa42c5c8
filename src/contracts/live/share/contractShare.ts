/** What this page knows of the contract on stage. The room's client feeds it through the window's events. */
import {
  type ContractShareView,
  isLiveContractGroupId,
  type LiveContractShare,
} from '@protocol/contracts/live'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { createLive, type Live } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'

/** The participants who have signed their copy of the shared launch. */
export interface ContractShareSigners {
  groupId: string | null
  ids: readonly string[]
}

const share = createLive<LiveContractShare | null>(null)
const signers = createLive<ContractShareSigners>({ groupId: null, ids: [] })
const views = createLive<Readonly<Record<string, ContractShareView>>>({})

export const contractShare: Live<LiveContractShare | null> = share
export const contractShareSigners: Live<ContractShareSigners> = signers

export const useLiveContractShare = () => useLive(share)

/** The last known view of a launch, also after its share has ended. */
export const useContractShareView = (groupId: string): ContractShareView | null =>
  useLive(views, (all) => all[groupId] ?? null)

/** The launch on stage, unless the share is another session's. */
export const sharedGroupOf = (shown: LiveContractShare | null, sessionId: string | null | undefined) =>
  shown && (shown.sessionId ?? sessionId) === sessionId ? shown.groupId : null

/** Asks the room who has signed the shared launch. */
export function requestContractSigners(): void {
  const { groupId } = signers.get()
  if (groupId)
    window.dispatchEvent(new CustomEvent('halvo:contract-signers-request', { detail: { groupId } }))
}

/** The share as the room has it. */
const inRoom = createLive<LiveContractShare | null>(null)
/** Whether the room still shows the launch: on the page of somebody who signs, it stays for longer. */
export const useIsInRoom = (groupId: string): boolean => useLive(inRoom, (now) => now?.groupId === groupId)

/** How many parts of this page sign or write a contract, or write to the host. */
const holders = createLive(0)
export const contractShareHolders: Live<number> = holders

const keepView = (view: ContractShareView) => views.update((all) => ({ ...all, [view.groupId]: view }))

function show(next: LiveContractShare | null) {
  if (next) keepView(next)
  share.set(next)
  const groupId = next?.groupId ?? null
  if (groupId === signers.get().groupId) return
  signers.set({ groupId, ids: [] })
  requestContractSigners()
}

/** Shows what the room shows. A contract that is being signed here stays until that is done. */
function follow(next: LiveContractShare | null) {
  inRoom.set(next)
  const shown = share.get()
  if (holders.get() === 0 || !shown || shown.groupId === next?.groupId) show(next)
}

/** Keeps the shown contract on this page; returns what lets it go. */
export function holdContractShare(): () => void {
  holders.update((count) => count + 1)
  return () => {
    holders.update((count) => count - 1)
    follow(inRoom.get())
  }
}

const isOfLaunch = <View extends ContractShareView>(detail: unknown): detail is View =>
  isLiveContractGroupId(recordOf(detail).groupId)

const LISTENERS: Record<string, (detail: AnyRecord) => void> = {
  'halvo:contract-share': ({ contractShare: sent }) =>
    follow(isOfLaunch<LiveContractShare>(sent) ? sent : null),
  'halvo:contract-share-view'(view: unknown) {
    const shared = inRoom.get()
    if (!isOfLaunch(view) || shared?.groupId !== view.groupId) return
    const { page, offset, zoom, at } = view
    const { leaderName, leaderParticipantId } = typeof view.leaderName === 'string' ? view : shared
    follow({ ...shared, page, offset, zoom, at, leaderName, leaderParticipantId })
  },
  'halvo:contract-signers'({ groupId, participantIds }) {
    const shown = share.get()
    if (shown && shown.groupId === groupId && Array.isArray(participantIds))
      signers.set({ groupId: shown.groupId, ids: participantIds.map(String) })
  },
}

for (const [name, listener] of Object.entries(LISTENERS))
  globalThis.window?.addEventListener(name, (event) => listener(recordOf((event as CustomEvent).detail)))
