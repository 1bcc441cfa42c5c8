import { text } from '@/lib/language/text'

type EffectMotion = 'floatUp' | 'tumble' | 'popWave' | 'stamp' | 'launch' | 'paper' | 'detonate'

export interface ReactionEffect {
  emoji: string
  label: string
  motion: EffectMotion
  /** 0 where the motion makes its own particles. */
  count: number
  accent: string
  /** Seconds. */
  duration: number
  pulse?: boolean
  /** Degrees that turn the emoji upright. */
  baseRotate?: number
  shapes?: readonly 'star'[]
}

const effect = (
  emoji: string,
  label: string,
  motion: EffectMotion,
  count: number,
  accent: string,
  duration: number,
  extras: Partial<ReactionEffect> = {},
): ReactionEffect => ({ emoji, label, motion, count, accent, duration, ...extras })

/** The effects that can be played over the stage, in the order of the menu. */
export const STAGE_REACTION_EFFECTS = {
  balloon: effect('🎈', text('Balloons'), 'floatUp', 14, '#5b8cff', 4.8),
  hearts: effect('❤️', text('Hearts'), 'floatUp', 20, '#ff4d8d', 3.4, { pulse: true }),
  sparkles: effect('✨', text('Sparkles'), 'floatUp', 22, '#fcd34d', 3.6, { pulse: true }),
  laugh: effect('😂', text('Laughing'), 'tumble', 16, '#ffd23f', 3),
  wow: effect('😮', text('Wow'), 'popWave', 18, '#38bdf8', 2.8),
  skull: effect('💀', text('Spooky'), 'tumble', 16, '#a78bfa', 3),
  applause: effect('👏', text('Applause'), 'popWave', 30, '#ffe066', 3),
  thumbsup: effect('👍', text('Thumbs Up'), 'popWave', 20, '#22c55e', 2.6),
  fire: effect('🔥', text('Fire'), 'popWave', 28, '#ff5722', 3),
  hundred: effect('💯', '100', 'stamp', 6, '#ff5630', 2.8),
  bolt: effect('⚡', text('Bolt'), 'launch', 10, '#facc15', 2.6),
  rocket: effect('🚀', text('Rocket'), 'launch', 10, '#fb923c', 2.6, { baseRotate: -45 }),
  confetti: effect('🎉', text('Confetti'), 'paper', 0, '#f72585', 2.8),
  star: effect('⭐', text('Stars'), 'paper', 0, '#ffd166', 2.8, { shapes: ['star'] }),
  mind_blown: effect('🤯', text('Mind Blown'), 'detonate', 0, '#9d4edd', 3),
  party: effect('🥳', text('Party'), 'detonate', 0, '#ec4899', 3),
}

export type EffectId = keyof typeof STAGE_REACTION_EFFECTS

/** The effect of an id from outside; nothing for one that the table lacks. */
export const findEffect = (id: string): ReactionEffect | undefined =>
  Object.hasOwn(STAGE_REACTION_EFFECTS, id) ? STAGE_REACTION_EFFECTS[id as EffectId] : undefined

/** What the effects menu offers. */
export const STUDIO_EFFECT_CHOICES = Object.entries(STAGE_REACTION_EFFECTS).map(([id, { emoji, label }]) => ({
  id,
  emoji,
  label,
}))

const PLAYED_FOR_REACTIONS = [
  'applause',
  'hearts',
  'sparkles',
  'laugh',
  'confetti',
  'thumbsup',
  'mind_blown',
  'hundred',
] as const

/** The effects that the audience's reactions become in a recording, by emoji. */
export const REACTION_EMOJI_EFFECTS: ReadonlyMap<string, EffectId> = new Map(
  PLAYED_FOR_REACTIONS.map((id) => [STAGE_REACTION_EFFECTS[id].emoji, id]),
)
