import { wait } from '@/lib/async/wait'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import {
  forgetWarmHandoffClaim,
  readWarmHandoffClaim,
} from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import { claimWarmHandoff, type ClaimView, failureOf, getWarmHandoffClaim } from '../handoffApi'

const RETRY_WAITS_MS = [500, 1_500, 3_000]

export type ClaimState =
  | ({ at: 'open' } & Omit<ClaimView, 'view'>)
  | { at: 'entering'; address: string }
  | { at: 'claimed' | 'ended' | 'unknown' }

export const entering = (roomId: string, name?: string): ClaimState => ({
  at: 'entering',
  address: buildStudioUrl({ roomId, guest: true, name }),
})

async function lookUp(handoffId: string, signal: AbortSignal): Promise<ClaimState> {
  const stored = readWarmHandoffClaim(handoffId)
  if (stored) {
    const answer = await claimWarmHandoff(handoffId, { claimSecret: stored.claimSecret }).catch(
      (error: unknown) => {
        // Without an answer, start over later: the look-up below would tell the claim's own holder
        // that somebody else has it.
        const { status } = failureOf(error)
        if (status === 0 || status >= 500) throw error
      },
    )
    if (answer?.resume) return entering(answer.roomId, answer.claimantName || stored.claimantName)
    forgetWarmHandoffClaim(handoffId)
  }
  const { view = 'ended', doctorName, roomName } = await getWarmHandoffClaim(handoffId, signal)
  return view === 'ended' || view === 'claimed' ? { at: view } : { at: 'open', doctorName, roomName }
}

/** What a claim link leads to: "ended" only if the server says so, "unknown" without an answer. */
export async function openClaim(handoffId: string, signal: AbortSignal): Promise<ClaimState> {
  for (const waitMs of [...RETRY_WAITS_MS, null]) {
    try {
      return await lookUp(handoffId, signal)
    } catch (error) {
      if ([404, 410].includes(failureOf(error).status)) return { at: 'ended' }
      if (waitMs === null || !(await wait(waitMs, signal))) break
    }
  }
  return { at: 'unknown' }
}
