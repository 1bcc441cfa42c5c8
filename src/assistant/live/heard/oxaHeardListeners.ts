import { createSignal } from '@/lib/live/Live'

/** A sentence as far as it has been heard. */
export interface OxaHeardDraft {
  speakerUid?: string | number | null
  /** The sentence's id. */
  seq?: string | number | null
  speaker?: string | null
  text: string
}

/** The assistant's ear on this page. */
export const oxaHeardListeners = createSignal<[draft: OxaHeardDraft]>()

/** Hands the ear a caption draft. It wants every one, also while captions are off. */
export const offerOxaHeardDraft = oxaHeardListeners.emit
