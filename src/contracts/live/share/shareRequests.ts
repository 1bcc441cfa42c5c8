/** What contract screens ask of the room. No request throws. */
import { type ContractSharePosition, isLiveContractGroupId } from '@protocol/contracts/live'

export interface ContractShareReply {
  ok: boolean
  code?: string
  canStop?: boolean
}

type GroupPosition = ContractSharePosition & { groupId: string }

const ANSWER_WAIT_MS = 10_000

const request = (question: object) =>
  new Promise<ContractShareReply>((resolve) => {
    const timer = setTimeout(() => resolve({ ok: false, code: 'unavailable' }), ANSWER_WAIT_MS)
    const reply = (result?: ContractShareReply) => {
      clearTimeout(timer)
      resolve(result ?? { ok: false })
    }
    window.dispatchEvent(new CustomEvent('halvo:contract-share-emit', { detail: { ...question, reply } }))
  })

/** Puts a launch on stage; the sender leads its view. */
export async function startContractShare(
  share: Partial<GroupPosition> & { title: string; launch?: object; resetPosition?: boolean },
): Promise<ContractShareReply> {
  if (!isLiveContractGroupId(share.groupId)) return { ok: false, code: 'invalid_group' }
  return request({ action: 'start', page: 0, offset: 0, zoom: 1, resetPosition: false, ...share })
}

/** The reply says whether this person may stop the share. */
export const accessContractShare = (groupId: string) => request({ action: 'access', groupId })

export const stopContractShare = (groupId?: string) =>
  request({ action: 'stop', ...(isLiveContractGroupId(groupId) && { groupId }) })

/** Brings everybody to a position, and takes the lead. */
export const syncContractShare = async (view: GroupPosition): Promise<ContractShareReply> =>
  isLiveContractGroupId(view.groupId) ? request({ action: 'sync', ...view }) : { ok: false }

/** Tells the followers where the leader is. Nobody answers. */
export function emitContractShareView(view: GroupPosition): void {
  if (isLiveContractGroupId(view.groupId))
    window.dispatchEvent(new CustomEvent('halvo:contract-share-view-emit', { detail: view }))
}
