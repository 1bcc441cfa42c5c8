import { choiceOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { overDefaults } from './overDefaults'

/** The script's text size for each code, in pixels. */
export const PROMPTER_FONT_SIZES = { s: 18, m: 22, l: 28, xl: 36, xxl: 48 } as const
export const PROMPTER_LINE_HEIGHTS = { tight: 1.25, normal: 1.5, relaxed: 1.85 } as const
/** The part of the gap to the speaker's pace that the scroll speed closes per measurement. */
export const PROMPTER_FOLLOW_FACTORS = { low: 0.15, medium: 0.3, high: 0.5 } as const
export const PROMPTER_SPEED = { min: 10, max: 100 } as const

const SPEED_PER_WPM = 0.3

type PrompterWindowMode = 'docked' | 'floating'

export interface PrompterSettings {
  scrollSpeed: number
  /** The reading rate that the host aims at, in words per minute. */
  targetWpm: number
  countdownSeconds: number
  focusLines: number
  /** In percent. */
  backgroundOpacity: number
  fontSize: keyof typeof PROMPTER_FONT_SIZES
  lineHeight: keyof typeof PROMPTER_LINE_HEIGHTS
  mirroring: boolean
  highlightActiveLine: boolean
  focusMode: boolean
  windowMode: PrompterWindowMode
  voiceLanguage: string
  voiceFollowSensitivity: keyof typeof PROMPTER_FOLLOW_FACTORS
  textColor: string
  backgroundColor: string
  highlightColor: string
}

/** The data of a prompter. */
export interface PrompterPayload {
  name: string
  content: string
  brand_kit_id: string | null
  settings: PrompterSettings
}

export const PROMPTER_DEFAULT_SETTINGS: Readonly<PrompterSettings> = {
  scrollSpeed: 45,
  targetWpm: 150,
  countdownSeconds: 0,
  focusLines: 3,
  backgroundOpacity: 85,
  fontSize: 'l',
  lineHeight: 'normal',
  mirroring: false,
  highlightActiveLine: true,
  focusMode: false,
  windowMode: 'docked',
  voiceLanguage: 'en-US',
  voiceFollowSensitivity: 'medium',
  textColor: '#ffffff',
  backgroundColor: '#020817',
  highlightColor: '#2dd4bf',
}

const NUMBERS = ['scrollSpeed', 'targetWpm', 'countdownSeconds', 'focusLines', 'backgroundOpacity'] as const

const keysOf = <Key extends string>(table: Record<Key, unknown>) => Object.keys(table) as Key[]

/** Lays stored settings over the defaults. A number may be stored as text; an emptied one is 0. */
export function normalizePrompterSettings(stored?: unknown): PrompterSettings {
  const given = recordOf(stored)
  const settings = overDefaults<PrompterSettings>(PROMPTER_DEFAULT_SETTINGS, given)
  for (const name of NUMBERS)
    settings[name] = given[name] === null || given[name] === '' ? 0 : numberOf(given[name], settings[name])
  return {
    ...settings,
    fontSize: choiceOf(given.fontSize, keysOf(PROMPTER_FONT_SIZES), 'l'),
    lineHeight: choiceOf(given.lineHeight, keysOf(PROMPTER_LINE_HEIGHTS), 'normal'),
    windowMode: given.windowMode === 'floating' ? 'floating' : 'docked',
    voiceFollowSensitivity: choiceOf(given.voiceFollowSensitivity, keysOf(PROMPTER_FOLLOW_FACTORS), 'medium'),
  }
}

/** Reads the data of a prompter; without any, a new one. Older records hold the text in `script`. */
export function createPrompterDraft(stored?: unknown): PrompterPayload {
  const data = recordOf(stored)
  return {
    name: textOf(data.name),
    content: textOf(data.content) || textOf(data.script),
    brand_kit_id: textOf(data.brand_kit_id) || null,
    settings: normalizePrompterSettings(data.settings),
  }
}

/** The draft with the text of a file as its script. One without a name is named after the file. */
export const withImportedScript = (
  draft: PrompterPayload,
  fileName: string,
  text: string,
): PrompterPayload => ({
  ...draft,
  name: draft.name || fileName.replace(/\.[^.]+$/, ''),
  content: text.replaceAll(/\r\n?/g, '\n').trim(),
})

const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Counts words, also in scripts that write no spaces. */
export function countWords(text: string): number {
  let count = 0
  for (const { isWordLike } of WORDS.segment(text)) if (isWordLike) count++
  return count
}

/** The scroll speed at which a script passes at this many words per minute. */
export const scrollSpeedForWpm = (wpm: number): number => wpm * SPEED_PER_WPM

export const wpmAtScrollSpeed = (speed: number): number => speed / SPEED_PER_WPM
