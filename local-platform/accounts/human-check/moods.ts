/**
 * How the stand-in of the verification service behaves: it passes everybody at once, asks for a click, fails, or never
 * answers. "off": no page is asked. "unavailable": pages get their token, but the platform cannot confirm it.
 */
export const HUMAN_CHECK_MOODS = ['off', 'pass', 'click', 'fail', 'silent', 'unavailable'] as const

export type HumanCheckMood = (typeof HUMAN_CHECK_MOODS)[number]

export const isHumanCheckMood = (value: unknown): value is HumanCheckMood =>
  HUMAN_CHECK_MOODS.some((mood) => mood === value)
