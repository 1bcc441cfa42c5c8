import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { watch } from '../state/watch'
import type { Studio } from '../state/Studio'

/** Tells somebody who was made co-host or host: new buttons alone are easily missed. */
export function tellOfCoHosting({ room, entry }: Studio, signal: AbortSignal): void {
  let before = 'away'
  watch(
    room,
    ({ rosterIncludesSelf, currentHostId, cohostIds }) => {
      const { participantId } = entry.get()
      if (!rosterIncludesSelf) return 'away'
      if (currentHostId === participantId) return 'host'
      return cohostIds.includes(participantId) ? 'co-host' : 'guest'
    },
    (part) => {
      if (part === 'host' && before !== 'away')
        toast.success(translate('You are the host now'), {
          description: translate('You run this session from now on.'),
        })
      if (part === 'co-host' && before === 'guest')
        toast.success(translate('You are a co-host now'), {
          description: translate('You can help to run this session.'),
        })
      before = part
    },
    signal,
  )
}
