import {
  type AnyRecord,
  choiceOf,
  firstField,
  idText,
  isRecord,
  numberOf,
  recordOf,
  textOf,
} from '@protocol/fields'
import { text } from '@/lib/language/text'
import { twoDigits } from '@/lib/time/clockTexts'
import { overDefaults } from '../overDefaults'

const TIMER_TYPES = ['countdown_duration', 'countdown_datetime', 'countup'] as const
export type TimerType = (typeof TIMER_TYPES)[number]

/** Where viewers can see a timer, in menu order. */
export const TIMER_POSITIONS = [
  { id: 'top_left', label: text('Top Left') },
  { id: 'top_right', label: text('Top Right') },
  { id: 'bottom_left', label: text('Bottom Left') },
  { id: 'bottom_right', label: text('Bottom Right') },
  { id: 'center', label: text('Center') },
] as const
export type TimerPosition = (typeof TIMER_POSITIONS)[number]['id']

/** One of the five places, also when written with a hyphen; the top right for anything else. */
export const readTimerPosition = (value: unknown): TimerPosition =>
  TIMER_POSITIONS.find(({ id }) => id === textOf(value).replace('-', '_'))?.id ?? 'top_right'

const DEFAULT_THEME = { backgroundColor: '#6a1fbf', textColor: '#ffffff', borderColor: '#ffffff' }
const DEFAULT_THRESHOLDS = { yellow: 30, red: 10 }
const DEFAULT_CONFIG = {
  durationSeconds: 300,
  size: 'medium',
  position: 'top_right',
  animation: 'fade',
  format: 'MM_SS',
  showHours: false,
  showLabel: true,
  labelText: '',
  autoStartOnShow: true,
  loopOnZero: false,
  /** "hide" or "stay". */
  actionOnZero: 'hide',
  urgencyColors: false,
}

/** The settings of a timer. */
export type TimerConfig = typeof DEFAULT_CONFIG & {
  /** Seconds since the epoch. */
  targetTimestamp: number | null
  theme: typeof DEFAULT_THEME
  /** Percent of the time that is left. */
  warningThresholds: typeof DEFAULT_THRESHOLDS
}

/** The data of a timer element. */
export interface TimerPayload extends TimerConfig {
  name: string
  timer_type: TimerType
  folder_id: string
  brand_kit_id: string | null
}

/** A timer while it is edited: duration and target are split as their fields show them, in the host's zone. */
export interface TimerDraft extends Omit<TimerPayload, keyof TimerConfig> {
  config: TimerConfig & {
    durationMinutes: number
    durationSecondsInput: number
    targetDate: string
    targetTime: string
  }
}

/** Reads stored data, also with the field names of older records. */
export function readTimer(data: unknown): TimerPayload {
  const stored = recordOf(data)
  const upgraded = {
    ...stored,
    durationSeconds: firstField(stored, 'durationSeconds', 'duration'),
    labelText: firstField(stored, 'labelText', 'label'),
    autoStartOnShow: firstField(stored, 'autoStartOnShow', 'autostart'),
    loopOnZero: firstField(stored, 'loopOnZero', 'loop'),
    actionOnZero: firstField(stored, 'actionOnZero', 'zeroAction'),
  }
  return {
    ...overDefaults(DEFAULT_CONFIG, upgraded),
    name: textOf(stored.name) || textOf(stored.label),
    timer_type: choiceOf(stored.timer_type, TIMER_TYPES, 'countdown_duration'),
    folder_id: idText(stored.folder_id),
    brand_kit_id: idText(stored.brand_kit_id) || null,
    targetTimestamp: numberOf(stored.targetTimestamp) || null,
    theme: overDefaults(DEFAULT_THEME, stored.theme),
    warningThresholds: overDefaults(DEFAULT_THRESHOLDS, stored.warningThresholds),
  }
}

function splitTarget(seconds: number | null) {
  if (seconds === null) return { targetDate: '', targetTime: '' }
  const at = new Date(seconds * 1000)
  return {
    targetDate: `${at.getFullYear()}-${twoDigits(at.getMonth() + 1)}-${twoDigits(at.getDate())}`,
    targetTime: `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`,
  }
}

/** The editor's draft of a flat record, or of one that holds its settings in `config`. */
export function normalizeTimerPayload(input?: unknown, currentFolder?: unknown): TimerDraft {
  const { config: nested, ...outer } = recordOf(input)
  const given = Object.entries(outer).filter(
    ([, value]) => value !== undefined && value !== null && value !== '',
  )
  const source: AnyRecord = { ...recordOf(nested), ...Object.fromEntries(given) }
  const { name, timer_type, folder_id, brand_kit_id, ...config } = readTimer(source)
  const duration =
    config.durationSeconds > 0 ? Math.round(config.durationSeconds) : DEFAULT_CONFIG.durationSeconds
  return {
    name,
    timer_type,
    folder_id: folder_id || idText(recordOf(currentFolder).id),
    brand_kit_id,
    config: {
      ...config,
      ...splitTarget(config.targetTimestamp),
      durationMinutes: Math.floor(duration / 60),
      durationSecondsInput: duration % 60,
    },
  }
}

/** The settings to store: without the editor's split fields, and with only the length or target of its type. */
export function buildTimerSaveConfig({ timer_type: type, config: draft }: TimerDraft): TimerConfig {
  const { durationMinutes, durationSecondsInput, targetDate, targetTime, ...config } = draft
  const target = new Date(`${targetDate}T${targetTime}`).getTime() / 1000
  // The fields hold no seconds and no time zone. So an unchanged target keeps its stored value.
  const before = splitTarget(config.targetTimestamp)
  const isUntouched = before.targetDate === targetDate && before.targetTime === targetTime
  const targetTimestamp = isUntouched ? config.targetTimestamp : target || null
  return {
    ...config,
    durationSeconds: type === 'countdown_duration' ? durationMinutes * 60 + durationSecondsInput : 0,
    targetTimestamp: type === 'countdown_datetime' ? targetTimestamp : null,
    showHours: config.format === 'HH_MM_SS' || config.showHours,
  }
}

/** The draft with a brand kit's colors in its theme. */
export function applyTimerBrandKit(draft: TimerDraft, kit: unknown): TimerDraft {
  if (!isRecord(kit)) return draft
  const first = (...names: string[]) => names.map((name) => textOf(recordOf(kit.colors)[name])).find(Boolean)
  const { theme: before } = draft.config
  const theme = {
    ...before,
    backgroundColor: first('background', 'primary') ?? before.backgroundColor,
    textColor: first('text') ?? before.textColor,
    borderColor: first('accent', 'primary', 'text') ?? before.borderColor,
  }
  return { ...draft, brand_kit_id: idText(kit.id) || null, config: { ...draft.config, theme } }
}
