import { idText, isRecord, listOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { normalizeStageElementList } from '@/realtime/room/records/elements/stageElements'
import { findEffect, REACTION_EMOJI_EFFECTS } from '@/stage/rules/reactionEffects'
import { timelineVideosOf, type TimelineVideos } from './videoRuntime'

/** What happened on a session's stage. Times are seconds from the timeline's zero. */
export interface RecordingTimeline {
  /** In any order. */
  events: readonly { at: number; type: string; data?: unknown }[]
  duration: number
  wallClockAtZero?: number
  /** Where the wall clock jumped, as after a pause of the recording. */
  clockAnchors?: readonly { at: number; epoch: number }[]
  locale?: string | null
}

/** An event of one of these types holds until the next of its type. */
const TIMELINE_STATE_TRACKS = [
  'roster',
  'speaker',
  'share',
  'elements',
  'featuredComment',
  'brandKit',
  'session',
  'layout',
] as const

type Track = (typeof TIMELINE_STATE_TRACKS)[number]

interface TrackEntry {
  at: number
  data: unknown
  /** Only in the track of the elements. */
  videoRuntimes?: TimelineVideos
}

/** A timeline sorted for seeking. */
export interface RecordingTimelineIndex {
  tracks: Record<Track, TrackEntry[]>
  bursts: { at: number; effectId: string }[]
  changeTimes: number[]
}

/** All that the stage draws of one moment. */
export interface RecordingFrame {
  /** By media uid. */
  roster: AnyRecord
  speakerUid: string | null
  share: unknown
  elements: readonly StageElement[]
  featuredComment: AnyRecord | null
  branding: AnyRecord
  session: AnyRecord
  layout: AnyRecord | null
}

function burstEffectOf(type: string, data: unknown): string | undefined {
  const { emoji, effectId } = recordOf(data)
  if (type === 'reaction') return REACTION_EMOJI_EFFECTS.get(textOf(emoji))
  return type === 'effect' && findEffect(textOf(effectId)) ? textOf(effectId) : undefined
}

/**
 * The entry for a list of elements, without sounds. Undefined if the list repeats the one before.
 */
function elementsEntry(at: number, list: unknown, before: TrackEntry | undefined): TrackEntry | undefined {
  const data = normalizeStageElementList(listOf(list)).filter(({ type }) => type !== 'audio')
  if (JSON.stringify(data) === JSON.stringify(before?.data)) return undefined
  return { at, data, videoRuntimes: timelineVideosOf(data, at, before?.videoRuntimes) }
}

export function buildTimelineIndex(events: RecordingTimeline['events']): RecordingTimelineIndex {
  const tracks = new Map<string, TrackEntry[]>(TIMELINE_STATE_TRACKS.map((track) => [track, []]))
  const bursts: RecordingTimelineIndex['bursts'] = []
  const changeTimes = new Set<number>()
  const inOrder = events.filter(({ at }) => Number.isFinite(at)).toSorted((one, other) => one.at - other.at)
  for (const { at, type, data } of inOrder) {
    const track = tracks.get(type)
    const entry = type === 'elements' ? elementsEntry(at, data, track?.at(-1)) : track && { at, data }
    const effectId = burstEffectOf(type, data)
    if (entry) track?.push(entry)
    if (effectId) bursts.push({ at, effectId })
    if (entry || effectId) changeTimes.add(at)
  }
  return {
    tracks: Object.fromEntries(tracks) as RecordingTimelineIndex['tracks'],
    bursts,
    changeTimes: [...changeTimes],
  }
}

/** How many entries of a sorted list are at or before a time. */
export function countUpTo<Entry>(
  entries: readonly Entry[],
  t: number,
  timeOf: (entry: Entry) => number,
): number {
  let [low, high] = [0, entries.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (timeOf(entries[middle]!) <= t) low = middle + 1
    else high = middle
  }
  return low
}

/** The stage at a time. The signature names the entries that hold then, so it is cheap to compare. */
export function timelineStateAt({ tracks }: RecordingTimelineIndex, t: number) {
  const placeIn = (track: Track) => countUpTo(tracks[track], t, ({ at }) => at) - 1
  const entryOf = (track: Track) => tracks[track][placeIn(track)]
  const recordOrNull = (track: Track) => [entryOf(track)?.data].find(isRecord) ?? null
  const frame: RecordingFrame = {
    roster: recordOrNull('roster') ?? {},
    speakerUid: idText(recordOrNull('speaker')?.uid) || null,
    share: entryOf('share')?.data ?? null,
    elements: (entryOf('elements')?.data ?? []) as StageElement[],
    featuredComment: recordOrNull('featuredComment'),
    branding: recordOrNull('brandKit') ?? {},
    session: recordOrNull('session') ?? {},
    layout: recordOrNull('layout'),
  }
  const videos: TimelineVideos = entryOf('elements')?.videoRuntimes ?? new Map()
  return { signature: TIMELINE_STATE_TRACKS.map(placeIn).join(), frame, videos }
}
