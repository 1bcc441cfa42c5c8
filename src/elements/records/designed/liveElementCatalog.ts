/*
 * Holds the fixed choices of the designer: kinds, styles, motions and zones. The id types are
 * derived from these constants, so a new entry widens its type by itself. `isLiveElementType`
 * checks own keys only, so an inherited name such as 'toString' is not a kind.
 */
import { text } from '@/lib/language/text'

/** The kinds that can be built in the designer, each with the key of the card that draws it. */
export const LIVE_ELEMENT_KEYS = {
  cta: 'cta',
  product_showcase: 'product',
  poll: 'poll',
  timer: 'timer',
  talking_point: 'talk',
  lead_capture: 'lead',
  spin_wheel: 'wheel',
} as const

export type LiveElementType = keyof typeof LIVE_ELEMENT_KEYS
export type LiveCardKey = (typeof LIVE_ELEMENT_KEYS)[LiveElementType]

/** Whether a kind, given by its canonical name, has a live card. */
export const isLiveElementType = (kind: unknown): kind is LiveElementType =>
  typeof kind === 'string' && Object.hasOwn(LIVE_ELEMENT_KEYS, kind)

/**
 * The ids are stored in designs as `preset`, so renaming one affects saved elements; label and
 * hint can change freely.
 */
export const LIVE_ELEMENT_STYLES = [
  { id: 'studio', label: text('Studio'), hint: text('Dark glass with your brand color as the accent.') },
  { id: 'spotlight', label: text('Spotlight'), hint: text('Your brand color fills the card.') },
  { id: 'editorial', label: text('Editorial'), hint: text('Light card, serif headline, quiet.') },
] as const

/**
 * The order is not the default: a design without a motion is read as 'lively', the second entry.
 */
export const LIVE_ELEMENT_MOTIONS = [
  { id: 'calm', label: text('Calm'), hint: text('One quick fade. Nothing loops.') },
  { id: 'lively', label: text('Lively'), hint: text('Choreographed entrance, then gentle loops.') },
  {
    id: 'showstopper',
    label: text('Showstopper'),
    hint: text('Particles, a flash and a light that traces the border.'),
  },
] as const

export const LIVE_ELEMENT_ZONES = [
  { id: 'lower', label: text('Lower left') },
  { id: 'corner', label: text('Top left') },
  { id: 'right', label: text('Right side') },
  { id: 'center', label: text('Center') },
] as const

/**
 * Indexing with `number` gives the union of the literal ids, which `as const` keeps from widening
 * to string.
 */
export type LiveElementPreset = (typeof LIVE_ELEMENT_STYLES)[number]['id']
export type LiveElementMotion = (typeof LIVE_ELEMENT_MOTIONS)[number]['id']
export type LiveElementZone = (typeof LIVE_ELEMENT_ZONES)[number]['id']

export const DEFAULT_LIVE_ELEMENT_ZONE: LiveElementZone = 'lower'
