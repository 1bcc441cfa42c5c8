import { text } from '@/lib/language/text'

/** The least time between two translations of one sentence that is still growing. */
export const CAPTION_INTERIM_SEGMENT_INTERVAL_MS = 600
/** The least time between any two translations of growing sentences. */
export const CAPTION_INTERIM_GLOBAL_INTERVAL_MS = 600
/** A sentence that gets no final words counts as finished this long after its last change. */
export const CAPTION_FINALIZE_BACKSTOP_MS = 4_000

/** One blank for every run of white space, none at the ends. */
export const collapseWhitespace = (words: string | null | undefined): string =>
  (words ?? '').replaceAll(/\s+/g, ' ').trim()

/** The words alone: final ones often differ from their draft in case and punctuation only. */
export const comparisonForm = (text: string): string =>
  collapseWhitespace(text.toLowerCase().replaceAll(/\p{P}/gu, ''))

/** Whether a text is speech: it has a letter or digit, and none of the marks that stray bytes leave when read as text. */
export const isCaptionText = (words: string): boolean =>
  /[\p{L}\p{N}]/u.test(words) && !/[\p{Cc}\uFFFD]/u.test(collapseWhitespace(words))

const HEALTH_LABELS = new Map([
  ['recovering', text('Reconnecting captions…')],
  ['waiting', text('Waiting for speech…')],
  ['checking', text('Checking caption connection…')],
  ['unavailable', text('Captions unavailable')],
])

/** The line that says why no captions come; null while they do, or are off. */
export const captionHealthLabel = (status: string): string | null => HEALTH_LABELS.get(status) ?? null
