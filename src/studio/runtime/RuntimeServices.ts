import { createStillWanted } from '@/lib/async/stillWanted'
import { followVisibleHeight } from '@/lib/look/followVisibleHeight'
import { service } from '../places/service'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'
import { keepTabAlive } from './keepTabAlive'
import { logMediaPlays } from './mediaPlays'
import { reportAudioEngine } from './reportAudioEngine'

/**
 * Keeps pages awake on whose timers others depend: the host's, and the recorder's if its address
 * asks for that.
 */
function keepLeadingTabAlive({ entry, role }: Studio, signal: AbortSignal): void {
  if (entry.get().recorder?.keepsAlive)
    return keepTabAlive(signal, { logLabel: 'recorder', allowOnMobile: true })
  const terms = createStillWanted(signal)
  const follow = (isHost: boolean) => (isHost ? keepTabAlive(terms.begin()) : terms.end())
  watch(role, ({ isHost }) => isHost, follow, signal)
}

/**
 * Background services: keeping the tab awake, diagnostics, and the page's height above an open
 * keyboard.
 */
export default service((studio, signal) => {
  keepLeadingTabAlive(studio, signal)
  reportAudioEngine(studio, signal)
  logMediaPlays(signal)
  followVisibleHeight(signal)
})
