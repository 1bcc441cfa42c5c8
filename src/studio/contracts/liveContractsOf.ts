import type { OpenContractsWish } from '@/contracts/panel/openContracts'
import { createLiveRecord } from '@/lib/live/Live'
import { studioPart } from '../state/studioPart'

interface LiveContractsState {
  /** The element of the open side panel's tab into which the contracts draw their list. */
  listSlot: HTMLElement | null
  /** A request for the library that came before its panel had loaded. */
  wish: OpenContractsWish | null
  /** The panel hears such requests by itself now. */
  hasPanel: boolean
  /** The id of the session in which the host has closed the signers' card. */
  dismissedIn: string | null
}

/** The little that the Studio knows of live contracts before any of their code has loaded. */
export const liveContractsOf = studioPart(() =>
  createLiveRecord<LiveContractsState>({ listSlot: null, wish: null, hasPanel: false, dismissedIn: null }),
)
