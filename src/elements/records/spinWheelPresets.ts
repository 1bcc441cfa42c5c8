import { text } from '@/lib/language/text'

export const SPIN_WHEEL_PRIMARY_COLOR = '#6a1fbf'
export const SPIN_WHEEL_ACCENT_COLOR = '#00c853'
const AMBER = '#fbbf24'
const CYAN = '#22d3ee'

/** A segment of a classic wheel. */
export interface WheelEntry {
  id: string
  label: string
  description: string
  weight: number
  color: string
}

/** A segment that stands for a prize. */
export interface WheelReward extends WheelEntry {
  code: string
  type: string
}

type RewardRow = [id: string, label: string, description: string, code: string, type: string, weight: number]

const COLORS = [SPIN_WHEEL_PRIMARY_COLOR, SPIN_WHEEL_ACCENT_COLOR, AMBER, CYAN]

const rewardsOf = (rows: RewardRow[]): readonly Readonly<WheelReward>[] =>
  rows.map(([id, label, description, code, type, weight], index) => {
    return { id, label, description, code, type, weight, color: COLORS[index] ?? SPIN_WHEEL_PRIMARY_COLOR }
  })

/** The rewards of a wheel that gives away digital goods. */
const SPIN_WHEEL_REWARD_PRESETS = rewardsOf([
  [
    'digital-vip',
    text('VIP replay access'),
    text('Unlock a private replay room'),
    'VIPREPLAY',
    'digital_access',
    3,
  ],
  [
    'digital-download',
    text('Bonus download'),
    text('Give a premium file or guide'),
    'DOWNLOAD',
    'digital_download',
    4,
  ],
  [
    'digital-badge',
    text('Community badge'),
    text('Award a profile or community badge'),
    'BADGE',
    'digital_badge',
    2,
  ],
  [
    'digital-session',
    text('Private session invite'),
    text('Offer a members-only session seat'),
    'INVITE',
    'digital_invite',
    1,
  ],
])

/** The rewards of a new wheel. */
export const SPIN_WHEEL_STANDARD_REWARDS = rewardsOf([
  ['reward-discount', text('10% off'), text('A discount on the next order'), 'SAVE10', 'discount', 4],
  ['reward-shipping', text('Free shipping'), text('The next order ships free'), 'FREESHIP', 'discount', 3],
  ['reward-call', text('Bonus call'), text('A one-to-one call with the host'), 'BONUSCALL', 'bonus', 2],
  ['reward-mystery', text('Mystery gift'), text('A surprise from the host'), 'MYSTERY', 'gift', 1],
])

/** Translates the texts that a new wheel starts with. */
export type StarterWords = (sentence: string) => string
export const inEnglish: StarterWords = (sentence) => sentence

/** The entries of a new wheel. */
export const sampleWheelEntries = (words: StarterWords): WheelEntry[] =>
  COLORS.map((color, index) => ({
    id: `entry-${index + 1}`,
    label: `${words(text('Viewer'))} ${index + 1}`,
    description: words(text('Manual entry')),
    weight: 1,
    color,
  }))

/** The id of a segment that the host adds. */
export const createWheelItemId = (prefix: string): string =>
  `${prefix}-${Date.now()}-${Math.random().toString(16).slice(2, 7)}`

/** A copy without the keys that have no value. */
export function withoutMissingFields<Fields extends object>(
  record?: Fields | null,
): Partial<Fields> | undefined {
  if (!record) return undefined
  const present = Object.entries(record).filter(([, value]) => value !== undefined && value !== null)
  return Object.fromEntries(present) as Partial<Fields>
}

/** The rewards that a wheel starts with when the host picks its use case. */
export const rewardPresetsForUseCase = (
  useCase: string | null | undefined,
  words: StarterWords = inEnglish,
): WheelReward[] =>
  (useCase === 'digital_reward' ? SPIN_WHEEL_REWARD_PRESETS : SPIN_WHEEL_STANDARD_REWARDS).map((reward) => ({
    ...reward,
    label: words(reward.label),
    description: words(reward.description),
  }))
