import { createSignal } from '@/lib/live/Live'

/** A sentence as far as it has been heard. */
export interface OxaHeardDraft {
  speakerUid?: string | number | null
  /** The sentence's id. */
  seq?: string | number | null
  speaker?: string | null
  text: string
}

/** Tells listeners each caption draft, to find out who is talking to the assistant. */
export const oxaHeardListeners = createSignal<[draft: OxaHeardDraft]>()

/** Call this with every caption draft, even while captions are off. */
export const offerOxaHeardDraft = oxaHeardListeners.emit
