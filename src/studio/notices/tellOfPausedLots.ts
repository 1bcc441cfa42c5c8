import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { hearRoom } from '../state/hearRoom'
import type { Studio } from '../state/Studio'

const LONG_ENOUGH_MS = 20_000

/** Tells the host whose lot has left the stage while people bid that nobody has won it. */
export function tellOfPausedLots(studio: Studio, signal: AbortSignal): void {
  const tell = ({ item }: { item: string }) =>
    void toast.warning(
      translate('{item} is paused and not sold. Put it back on stage to go on, or to end its auction.', {
        item,
      }),
      { duration: LONG_ENOUGH_MS },
    )
  hearRoom(studio, 'auction:lot-paused', tell, signal)
}
