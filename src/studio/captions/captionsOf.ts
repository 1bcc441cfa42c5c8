import { createLiveRecord, createSignal } from '@/lib/live/Live'
import type { CaptionDraft } from '@/realtime/speech/CaptionMessage'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import type { CaptionSegment } from './lines/captionLines'

/** This person's captions. */
export interface CaptionsState {
  isOn: boolean
  /** They have been switched on, and no agent has started for that yet. */
  isAskedFor: boolean
  /** The page is asking the server to start the agent. */
  isStarting: boolean
  isPanelOpen: boolean
  lines: readonly CaptionSegment[]
  /** Why captions could not start; it stands until the first one arrives. */
  failure: string | null
  /** What the room says about its captions: a `CaptionHealthStatus`. */
  health: string
  /** Whether an agent transcribes what is said in the room, even if nobody reads captions. */
  isTranscribing: boolean
  /** The height of the caption bar in px, for what floats over the lower part of the window; 0 without one. */
  barHeight: number
  /** Media uids of those whose lines come from live translation; the agent's are left out for them. */
  translatedUids: readonly string[]
}

export const captionsOf = studioPart(() =>
  createLiveRecord<CaptionsState>({
    isOn: false,
    isAskedFor: false,
    isStarting: false,
    isPanelOpen: false,
    lines: [],
    failure: null,
    health: 'off',
    isTranscribing: false,
    barHeight: 0,
    translatedUids: [],
  }),
)

/** Every draft that the agent sends to this page, also while captions are off. */
export const captionDraftsOf = studioPart(() => createSignal<[CaptionDraft]>())

export const toggleCaptionsPanel = (studio: Studio): void =>
  captionsOf(studio).update((state) => ({ ...state, isPanelOpen: !state.isPanelOpen }))
