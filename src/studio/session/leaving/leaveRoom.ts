import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { importSpare } from '@/lib/lazy/loadFailure'
import { loadAhead } from '../../places/loadAhead'
import type { Studio } from '../../state/Studio'
import { studioExitUrl } from '../routing/exitAddresses'

/** How long to wait for the code that leaves. The person's camera is on all this time. */
const LONGEST_LOAD_MS = 3_000

const importLeave = () => import('./leaveStudio')
loadAhead(importLeave)

/**
 * Leaves the room for an address of the console, or else for the exit page. If the code for an
 * orderly leave doesn't load, the page just navigates, which also ends the person's part.
 */
export async function leaveRoom(studio: Studio, destination?: string): Promise<void> {
  const leave = await withDeadline(importSpare(importLeave), LONGEST_LOAD_MS).catch(() => null)
  if (!leave || leave === TIMED_OUT) {
    unsavedWork.clear()
    return window.location.assign(destination ?? studioExitUrl(studio, 'left'))
  }
  return destination
    ? leave.leaveStudio(studio, 'Error leaving for the dashboard:', { destination })
    : leave.leaveOnPurpose(studio)
}
