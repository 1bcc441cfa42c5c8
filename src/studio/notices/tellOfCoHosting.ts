/*
 * Sorts each room state into one of four parts for this person, and shows a toast only on the step
 * from guest to co-host.
 */
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'

/** Tells a guest whom the host has made a co-host: new buttons alone are easily missed. */
export function tellOfCoHosting({ room, entry }: Studio, signal: AbortSignal): void {
  let wasGuest = false
  watch(
    room,
    ({ rosterIncludesSelf, currentHostId, cohostIds }) => {
      const { participantId } = entry.get()
      if (!rosterIncludesSelf) return 'away'
      if (currentHostId === participantId) return 'host'
      return cohostIds.includes(participantId) ? 'co-host' : 'guest'
    },
    (part) => {
      if (part === 'co-host' && wasGuest)
        toast.success(translate('You are a co-host now'), {
          description: translate('You can help to run this session.'),
        })
      // Being away or the host clears this too, so somebody who drops out as a guest and returns
      // as co-host gets no toast.
      wasGuest = part === 'guest'
    },
    signal,
  )
}
