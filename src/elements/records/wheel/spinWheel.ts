/*
 * Turns a stored wheel, in its current or an older shape, into a model with every field filled.
 * The outcome mode is read first because it names the list that is spun; that list is then cut to
 * size and read segment by segment. Settings are laid over defaults, group by group. The segment,
 * mode and settings readers are exported, so each can also be used without building a whole model.
 */
import {
  choiceOf,
  idText,
  isRecord,
  listOf,
  numberOf,
  recordOf,
  textOf,
  type AnyRecord,
} from '@protocol/fields'
import { overDefaults } from '../overDefaults'
import {
  SPIN_WHEEL_ACCENT_COLOR,
  SPIN_WHEEL_PRIMARY_COLOR,
  SPIN_WHEEL_STANDARD_REWARDS,
} from '../spinWheelPresets'

/**
 * `normalizeSpinWheel` applies this limit before it reads the segments. `readWheelSegments` does
 * not, so a direct caller gets the whole list.
 */
export const MAX_WHEEL_SEGMENTS = 16
const POSITIONS = ['center', 'bottom_center', 'side_panel', 'fullscreen'] as const

/**
 * Each mode is also the name of the field that holds its list, so renaming one breaks the lookup
 * in `normalizeSpinWheel`.
 */
export type WheelOutcomeMode = 'entries' | 'rewards'

export interface SpinWheelSegment {
  id: string
  label: string
  description: string
  /** The relative chance, at least 1. */
  weight: number
  color: string
  /** A coupon, shown with the result. */
  code?: string
  value?: string
  type?: string
}

interface WheelEligibility {
  source: string
  requirePurchase: boolean
  requireApproval: boolean
  allowMultipleEntries: boolean
}

export interface WheelDisplay {
  position: (typeof POSITIONS)[number]
  size: string
  animation: string
  spinDurationSeconds: number
  showWinnerCode: boolean
  showSegmentLabels: boolean
  confetti: boolean
  sound: boolean
}

export type WheelBranding = Record<
  'primaryColor' | 'accentColor' | 'backgroundColor' | 'textColor' | 'fontFamily',
  string
>

/** A wheel as the stage draws it. */
export interface SpinWheelModel {
  id: string
  name: string
  title: string
  subtitle: string
  outcomeMode: WheelOutcomeMode
  segments: SpinWheelSegment[]
  eligibility: WheelEligibility
  display: WheelDisplay
  branding: WheelBranding
  /** True for built-in texts and segments, false for the host's own. */
  usesDefaultTitle: boolean
  usesDefaultSubtitle: boolean
  usesDefaultSegments: boolean
  /** The room's current spin, not yet checked. */
  spinState: unknown
}

/** The segments of a wheel that has none of its own. They carry no codes: nobody set those up. */
const DEFAULT_WHEEL_SEGMENTS: readonly SpinWheelSegment[] = SPIN_WHEEL_STANDARD_REWARDS.map((reward) => ({
  ...reward,
  code: '',
  type: 'custom',
}))

/**
 * A stored field replaces its default on its own, so a record that holds only part of a group
 * still gets the rest from here.
 */
const DEFAULT_ELIGIBILITY: WheelEligibility = {
  source: 'manual',
  requirePurchase: false,
  requireApproval: true,
  allowMultipleEntries: false,
}
const DEFAULT_DISPLAY: WheelDisplay = {
  position: 'center',
  size: 'standard',
  animation: 'pop',
  spinDurationSeconds: 3.2,
  showWinnerCode: true,
  showSegmentLabels: true,
  confetti: true,
  sound: false,
}
const DEFAULT_BRANDING: WheelBranding = {
  primaryColor: SPIN_WHEEL_PRIMARY_COLOR,
  accentColor: SPIN_WHEEL_ACCENT_COLOR,
  backgroundColor: '#001233',
  textColor: '#ffffff',
  fontFamily: 'Inter',
}

/** Reads a stored list of segments. */
export const readWheelSegments = (list: unknown): SpinWheelSegment[] =>
  listOf(list).map((stored, index) => {
    // A bare string becomes the label. The stored fields are spread first, so the checked ones
    // replace them and unknown ones pass through. Missing ids, labels and colors come from the
    // place in the list: the third segment gets `segment-3`, and so would change its id if it
    // moved. Weights of -1, 0 and 1 all become 1, while 1.5 stays.
    const segment = typeof stored === 'string' ? { label: stored } : recordOf(stored)
    return {
      ...segment,
      id: idText(segment.id) || `segment-${index + 1}`,
      label: textOf(segment.label) || textOf(segment.name) || `Segment ${index + 1}`,
      description: textOf(segment.description),
      code: textOf(segment.code),
      value: textOf(segment.value),
      type: textOf(segment.type) || 'custom',
      weight: Math.max(1, numberOf(segment.weight)),
      color: textOf(segment.color) || DEFAULT_WHEEL_SEGMENTS[index % DEFAULT_WHEEL_SEGMENTS.length]!.color,
    }
  })

/** Which list a stored wheel spins. */
export const wheelOutcomeModeOf = (data: AnyRecord): WheelOutcomeMode =>
  (data.outcomeMode || data.outcome_mode) === 'entries' ? 'entries' : 'rewards'

/** The three groups of settings. Older records hold some of their fields flat. */
export function readWheelSettings(
  data: AnyRecord,
): Pick<SpinWheelModel, 'eligibility' | 'display' | 'branding'> {
  // These are the fields that may lie flat beside the groups; `entrySource` becomes the `source`
  // of the eligibility.
  const { position, size, animation, spinDurationSeconds, entrySource } = data
  const flat = { position, size, animation, spinDurationSeconds }
  // The group is laid over the flat fields, so it wins where both are set: a flat size `large`
  // with `display.size` of `standard` gives `standard`, while a flat position still counts if the
  // group has none.
  const display = overDefaults(overDefaults(DEFAULT_DISPLAY, flat), data.display)
  return {
    eligibility: overDefaults(overDefaults(DEFAULT_ELIGIBILITY, { source: entrySource }), data.eligibility),
    display: { ...display, position: choiceOf(display.position, POSITIONS, 'center') },
    branding: overDefaults(DEFAULT_BRANDING, data.branding),
  }
}

/** Reads a wheel from its element or its data. */
export function normalizeSpinWheel(wheel: unknown): SpinWheelModel {
  const record = recordOf(wheel)
  // An element keeps its settings in `data`; anything without such a record is taken as the data
  // itself.
  const data = isRecord(record.data) ? record.data : record
  const outcomeMode = wheelOutcomeModeOf(data)
  // `segments` is used only if the list of the mode is null or absent. A list that is present but
  // empty does not fall back to it, and ends with the built-in segments.
  const own = listOf(data[outcomeMode] ?? data.segments).slice(0, MAX_WHEEL_SEGMENTS)
  // The element's name serves as the title before the built-in one does, and then counts as the
  // host's own text. A name inside `data` is not used for this.
  const title = textOf(data.title) || textOf(record.name)
  return {
    id: idText(record.id) || idText(data.id) || 'spin-wheel',
    name: textOf(record.name) || textOf(data.name) || 'Spin Wheel',
    title: title || 'Spin to win',
    subtitle: textOf(data.subtitle) || 'Randomly select a winner or reward live.',
    outcomeMode,
    segments: readWheelSegments(own.length > 0 ? own : DEFAULT_WHEEL_SEGMENTS),
    ...readWheelSettings(data),
    usesDefaultTitle: !title,
    usesDefaultSubtitle: !textOf(data.subtitle),
    usesDefaultSegments: own.length === 0,
    spinState: data._spinState ?? null,
  }
}
