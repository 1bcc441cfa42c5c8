import type { LiveElementType, LiveElementMotion } from '../../records/designed/liveElementCatalog'
import type { LiveElementModel } from '../model/liveElementModel'
import type { SpinPlan } from '../model/spinPlan'

/** Whom a card is drawn for. In the static view (recordings, small previews) nothing can be pressed. */
export type LiveElementView = 'static' | 'host' | 'attendee'

/** What this person did with one showing of an element. It is never shared. */
export interface LiveElementRuntime {
  /** The stored place of the option they voted for. */
  myVote: number | null
  /** The address they signed up with, once it is stored. */
  leadDone: string | null
  /** The spin to show. The layer's own records hold only spins that began on this screen. */
  spin: SpinPlan | null
  /** A spin that was sent to the room and is not confirmed yet. */
  pendingSpin: SpinPlan | null
  spinError: string | null
  /** The room's spin at the moment when `spin` or `pendingSpin` was planned. */
  previousSharedSpinId: string | null
}

export const FRESH_RUNTIME: LiveElementRuntime = {
  myVote: null,
  leadDone: null,
  spin: null,
  pendingSpin: null,
  spinError: null,
  previousSharedSpinId: null,
}

/** What a card reports. */
export interface LiveCardActions {
  onLinkClick?: (model: LiveElementModel) => void
  onProductClick?: (model: LiveElementModel, productId: string) => void
  onVote?: (model: LiveElementModel, optionIndex: number) => void
  /** What stands in the form now; empty once it is sent or given up. */
  onLeadType?: (model: LiveElementModel, address: string) => void
  onLeadSubmit?: (model: LiveElementModel, address: string) => Promise<void>
  onSpin?: (model: LiveElementModel, segmentCount: number) => void
}

export interface LiveCardProps<Type extends LiveElementType = LiveElementType> {
  model: Extract<LiveElementModel, { type: Type }>
  view: LiveElementView
  /** Whether this person votes, signs up and buys here. */
  canAnswer: boolean
  level: LiveElementMotion
  /** The server's time, for cards with a countdown. */
  now: number
  runtime: LiveElementRuntime
  actions: LiveCardActions
}
