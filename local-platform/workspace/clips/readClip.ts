/*
 * Turns the loose fields sent for a clip into values that fit a stored one. The descriptive fields
 * are shortened and reduced to the known names, whereas a range outside the limits is refused as a
 * bad request. The two readers don't depend on each other, and neither stores anything.
 */
import { CLIP_PLATFORM_IDS, CLIP_RATIO_IDS, MAX_CLIP_SECONDS, MIN_CLIP_SECONDS } from '@protocol/clips'
import {
  type AnyRecord,
  choiceOf,
  cutText,
  listOf,
  numberOrNull,
  recordOf,
  trimmedTextOf,
} from '@protocol/fields'
import { badRequest } from '../../ground/refusal'
import { type Clip, lengthOf } from './clipRecords'

const MAX_TAGS = 30
/** Allows for rounding errors, because lengths are calculated from fractions. */
const ROUNDING_SECONDS = 0.001
const METADATA_TEXTS = ['emotional_arc', 'quote', 'hook', 'value_prop', 'grounded']

const shortText = (value: unknown, longest: number) => cutText(trimmedTextOf(value), longest)

/**
 * Names that weren't sent stay out of the result instead of turning into empty texts, and unknown
 * names are dropped.
 */
function readMetadata(sent: AnyRecord): AnyRecord {
  const texts = METADATA_TEXTS.filter((name) => name in sent).map((name) => [
    name,
    shortText(sent[name], 300),
  ])
  return { ...Object.fromEntries(texts), virality_score: numberOrNull(sent.virality_score) ?? undefined }
}

/** What a host says about a clip, apart from its range and folder. */
export const readClipDetails = (fields: AnyRecord) =>
  ({
    title: shortText(fields.title, 200),
    description: shortText(fields.description, 5_000),
    platform: choiceOf(fields.platform, CLIP_PLATFORM_IDS, 'youtube'),
    aspectRatio: choiceOf(fields.aspectRatio, CLIP_RATIO_IDS, '16:9'),
    tags: listOf(fields.tags)
      .slice(0, MAX_TAGS)
      .map((tag) => shortText(tag, 60))
      .filter(Boolean),
    metadata: readMetadata(recordOf(fields.metadata)),
  }) satisfies Partial<Clip>

/** The range of a clip, which ends with its recording at the latest. */
export function readClipRange(fields: AnyRecord, recordingSeconds: number) {
  // NaN stands for a missing number. Math.min passes it on and comparisons with it are false, so a
  // length worked out from it fails both checks below. A late end is cut, not refused: 50 to 75 in
  // a recording of 60 seconds becomes 50 to 60.
  const range = {
    startTimeSeconds: numberOrNull(fields.startTimeSeconds) ?? NaN,
    endTimeSeconds: Math.min(numberOrNull(fields.endTimeSeconds) ?? NaN, recordingSeconds),
  }
  const length = lengthOf(range)
  const fits = length > MIN_CLIP_SECONDS - ROUNDING_SECONDS && length < MAX_CLIP_SECONDS + ROUNDING_SECONDS
  if (!fits || range.startTimeSeconds < 0)
    throw badRequest('A clip lies inside its recording and lasts from 1 second to 30 minutes.')
  return range
}
