/*
 * Works out which screen a claim link leads to. A claim stored on this device is tried first with
 * its secret, and if the server resumes it, the specialist goes straight to the room. Otherwise
 * the stored claim is dropped and the request itself is looked up.
 */
import { buildStudioUrl } from '@/lib/links/studioUrl'
import {
  forgetWarmHandoffClaim,
  readWarmHandoffClaim,
} from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import { claimWarmHandoff, type ClaimView, failureOf, getWarmHandoffClaim } from '../handoffApi'

export type ClaimState =
  | ({ at: 'open' } & Omit<ClaimView, 'view'>)
  | { at: 'entering'; address: string }
  | { at: 'claimed' | 'ended' }

export const entering = (roomId: string, name?: string): ClaimState => ({
  at: 'entering',
  address: buildStudioUrl({ roomId, guest: true, name }),
})

/** What a claim link leads to. */
export async function openClaim(handoffId: string, signal: AbortSignal): Promise<ClaimState> {
  const stored = readWarmHandoffClaim(handoffId)
  if (stored) {
    const answer = await claimWarmHandoff(handoffId, { claimSecret: stored.claimSecret }).catch(
      (error: unknown) => {
        // Without an answer, start over later: the look-up below would tell the claim's own holder
        // that somebody else has it.
        const { status } = failureOf(error)
        // Other refusals are not thrown again: the answer is then undefined, and the stored claim
        // is forgotten below.
        if (status === 0 || status >= 500) throw error
      },
    )
    if (answer?.resume) return entering(answer.roomId, answer.claimantName || stored.claimantName)
    forgetWarmHandoffClaim(handoffId)
  }
  const claim = await getWarmHandoffClaim(handoffId, signal).catch((error: unknown): ClaimView => {
    if ([404, 410].includes(failureOf(error).status)) return { view: 'ended' }
    throw error
  })
  // A missing view counts as ended, and a word other than the two known ones leads to the form.
  const { view = 'ended', doctorName, roomName } = claim
  return view === 'ended' || view === 'claimed' ? { at: view } : { at: 'open', doctorName, roomName }
}
