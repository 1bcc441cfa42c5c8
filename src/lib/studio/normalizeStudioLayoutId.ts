import { idText } from '@protocol/fields'

/** Any spelling of a layout's name as an id: " Speaker Top " is "speaker_top". Null when nothing is left of it. */
export const normalizeStudioLayoutId = (layout: unknown): string | null =>
  idText(layout)
    .toLowerCase()
    .replaceAll(/[^a-z\d]+/g, '_')
    .replaceAll(/^_|_$/g, '') || null
