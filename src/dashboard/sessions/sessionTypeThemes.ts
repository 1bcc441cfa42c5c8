import { text } from '@/lib/language/translate'

const theme = (label: string, solid: string, from: string, to: string) => ({
  label,
  solid,
  grad: `linear-gradient(135deg, ${from}, ${to})`,
  soft: `color-mix(in srgb, ${from} 14%, transparent)`,
})

const MEETING = theme(text('Meeting'), '#a78bfa', '#7c3aed', '#9333ea')
const LIVE_STREAM = theme(text('Live Stream'), '#4ade80', '#10b981', '#06b6d4')

export type SessionTypeTheme = typeof MEETING

/** The colors by which each type of session is known. */
const SESSION_TYPE_THEMES: ReadonlyMap<string, SessionTypeTheme> = new Map([
  ['meeting', MEETING],
  ['webinar', theme(text('Webinar'), '#60a5fa', '#2563eb', '#4f46e5')],
  ['livestream', LIVE_STREAM],
  ['live_stream', LIVE_STREAM],
  ['podcast', theme(text('Podcast'), '#fbbf24', '#d97706', '#f59e0b')],
  ['workshop', theme(text('Workshop'), '#2dd4bf', '#0d9488', '#06b6d4')],
  ['conference', theme(text('Conference'), '#fb7185', '#be185d', '#e11d48')],
  ['training', theme(text('Training'), '#fb923c', '#ea580c', '#f97316')],
  ['event', theme(text('Event'), '#d8b4fe', '#9333ea', '#ec4899')],
])

/** The colors of a type; those of a meeting for a type without its own. */
export const themeOfSessionType = (type: string): SessionTypeTheme => SESSION_TYPE_THEMES.get(type) ?? MEETING
