/** Where and how large the live poll card stands on stage. Each position is a set of style properties. */

type Placement = Readonly<Record<string, string | number>>

const ACROSS: Placement = { left: 0, right: 0, marginInline: 'auto' }

const CENTER: Placement = { inset: 0, margin: 'auto', height: 'fit-content' }

/** Cards are centred with margins, so that entering animations may move them. */
const POLL_CARD_POSITIONS = {
  bottom_center: { bottom: '1.5rem', ...ACROSS },
  bottom_left: { bottom: '1.5rem', left: '1rem' },
  bottom_right: { bottom: '1.5rem', right: '1rem' },
  top_center: { top: '1.5rem', ...ACROSS },
  top_left: { top: '1.5rem', left: '1rem' },
  top_right: { top: '1.5rem', right: '1rem' },
  center: CENTER,
  side_panel: { top: '1rem', right: '1rem', bottom: '1rem', display: 'flex', alignItems: 'center' },
  fullscreen: { inset: '1rem', display: 'flex', alignItems: 'center', justifyContent: 'center' },
} as const satisfies Record<string, Placement>

export type PollCardPosition = keyof typeof POLL_CARD_POSITIONS

const POLL_CARD_SIZES = { small: '18rem', medium: '24rem', large: '500px' } as const

const isKeyOf = <Table extends object>(table: Table, key: unknown): key is keyof Table =>
  typeof key === 'string' && Object.hasOwn(table, key)

/** An unknown position is the centre. */
export function pollCardPosition(position: unknown): PollCardPosition {
  return isKeyOf(POLL_CARD_POSITIONS, position) ? position : 'center'
}

/** The card's width; in a small container it may touch the edges. */
export function pollCardWidth(size: unknown, { isCompact = false } = {}): string {
  const width = POLL_CARD_SIZES[isKeyOf(POLL_CARD_SIZES, size) ? size : 'medium']
  return `min(${width}, ${isCompact ? '100%' : '100% - 2rem'})`
}

const PREVIEW_POLL_VOTES: readonly number[] = [42, 28, 18, 12, 9, 7, 5, 4, 3, 2]

/** Votes that a preview shows while nobody has voted; `index` counts options from 0. */
export const previewPollVotes = (index: number): number => PREVIEW_POLL_VOTES[index] ?? 1
