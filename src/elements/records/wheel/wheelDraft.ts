/*
 * Makes, reads, changes and saves the editable form of a wheel. A draft begins as the default
 * wheel, with a stored record laid over it if there is one. The functions that change a draft
 * return new objects, so the caller has to keep the result. Both lists stay in the draft, and
 * outcomeMode is at once the mode and the key of the list that spins. Before saving, the check and
 * the final record use the same filter for labels, so what was counted is what is stored.
 */
import { recordOf, textOf, type AnyRecord, firstFilled } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { type StylingKit } from '../common/brandKitStyling'
import {
  createWheelItemId,
  inEnglish,
  rewardPresetsForUseCase,
  sampleWheelEntries,
  SPIN_WHEEL_ACCENT_COLOR,
  SPIN_WHEEL_PRIMARY_COLOR,
  withoutMissingFields,
} from '../spinWheelPresets'
import {
  readWheelSegments,
  readWheelSettings,
  wheelOutcomeModeOf,
  type SpinWheelModel,
  type SpinWheelSegment,
  type WheelOutcomeMode,
} from './spinWheel'

const EXTRA_COLORS = ['#fbbf24', '#22d3ee', '#f472b6']
/**
 * Added segments walk through these five colors by list length, while a brand kit builds a palette
 * of its own.
 */
const SPIN_SEGMENT_PALETTE = [SPIN_WHEEL_PRIMARY_COLOR, SPIN_WHEEL_ACCENT_COLOR, ...EXTRA_COLORS]

/** The data of a classic wheel. It keeps both lists, whichever it spins. */
export interface SpinWheelPayload extends Pick<
  SpinWheelModel,
  'name' | 'title' | 'subtitle' | 'outcomeMode' | 'eligibility' | 'display' | 'branding'
> {
  /**
   * Null until a kit is applied; applySpinWheelBrandKit writes the kit's id here.
   */
  brand_kit_id: string | null
  useCase: string
  entries: SpinWheelSegment[]
  rewards: SpinWheelSegment[]
  winnerMessage: string
}

/**
 * What picking a use case changes. A missing title or subtitle leaves the draft's text in place.
 */
interface UseCaseRule {
  outcomeMode: WheelOutcomeMode
  source?: string
  title?: string
  subtitle?: string
}

/**
 * With satisfies each rule is checked, yet the keys stay literal, so WheelUseCase is the union of
 * these names and not just string.
 */
const USE_CASES = {
  giveaway: { outcomeMode: 'entries' },
  discount: { outcomeMode: 'rewards', title: text('Spin to unlock a discount') },
  flash_deal: { outcomeMode: 'rewards', title: text('Next deal reveal') },
  digital_reward: {
    outcomeMode: 'rewards',
    title: text('Spin for a digital reward'),
    subtitle: text('Reveal bonus access, downloads, or member perks.'),
  },
  cohost_selector: { outcomeMode: 'entries', source: 'all_viewers', title: text('Who joins next?') },
  qa_randomizer: { outcomeMode: 'entries', title: text('Question selector') },
  buyer_winner: { outcomeMode: 'entries' },
} satisfies Record<string, UseCaseRule>

export type WheelUseCase = keyof typeof USE_CASES

/** A wheel in the kit's colors and font; the segments of both lists take the kit's palette in turn. */
export function applySpinWheelBrandKit<Wheel extends Partial<SpinWheelPayload>>(
  wheel: Wheel,
  kit: StylingKit | null | undefined,
): Wheel {
  // Without a kit the same object comes back, not a copy, and the segments keep their colors.
  if (!kit) return wheel
  const { colors = {}, fonts = {} } = kit
  const own = recordOf(wheel.branding)
  // The kit comes first, then the wheel's own value, then a fixed default. A kit with only a
  // primary color uses it for the accent too.
  const branding = {
    ...own,
    primaryColor: firstFilled(colors.primary, own.primaryColor, SPIN_WHEEL_PRIMARY_COLOR),
    accentColor: firstFilled(
      colors.accent,
      colors.secondary,
      colors.primary,
      own.accentColor,
      SPIN_WHEEL_ACCENT_COLOR,
    ),
    textColor: firstFilled(colors.text, own.textColor, '#ffffff'),
    backgroundColor: firstFilled(colors.background, own.backgroundColor, '#001233'),
    fontFamily: firstFilled(fonts.heading, fonts.body, own.fontFamily, 'Inter'),
  }
  // The Set drops repeats and the filter a missing secondary color. A kit with only a primary
  // color thus leaves one color plus the extras. The extras also keep the list from being empty,
  // which the modulo below relies on.
  const palette = [
    ...new Set([branding.primaryColor, branding.accentColor, colors.secondary, ...EXTRA_COLORS]),
  ].filter(Boolean)
  // With a palette of four, the fifth segment (index 4) takes the first color again. A list that
  // is undefined comes out empty.
  const recolor = (list: SpinWheelSegment[] = []) =>
    list.map((segment, index) => ({ ...segment, color: palette[index % palette.length] }))
  return {
    ...wheel,
    brand_kit_id: kit.id,
    branding,
    entries: recolor(wheel.entries),
    rewards: recolor(wheel.rewards),
  }
}

/** A new wheel: a giveaway among four sample entries. */
export const createDefaultSpinWheel = (kit?: StylingKit | null, words = inEnglish): SpinWheelPayload =>
  applySpinWheelBrandKit<SpinWheelPayload>(
    {
      name: '',
      brand_kit_id: null,
      useCase: 'giveaway',
      outcomeMode: 'entries',
      title: words(text('Spin to win')),
      subtitle: words(text('The wheel chooses live.')),
      entries: sampleWheelEntries(words),
      rewards: rewardPresetsForUseCase('giveaway', words),
      winnerMessage: words(text('Winner selected')),
      ...readWheelSettings({}),
    },
    kit,
  )

/** The editor's draft of a stored wheel, which spins the same list as the stage does; without one, a new wheel. */
export function readSpinWheelDraft(stored: AnyRecord | null, words = inEnglish): SpinWheelPayload {
  const fresh = createDefaultSpinWheel(null, words)
  if (!stored) return fresh
  // An empty array counts as a list here, since only null and undefined are passed over.
  const hasLists = Boolean(stored.entries ?? stored.rewards ?? stored.segments)
  const outcomeMode = hasLists || stored.outcomeMode ? wheelOutcomeModeOf(stored) : fresh.outcomeMode
  // The shared segments field fills only the list that spins, and only where that list has no
  // field of its own. A list that reads as empty is replaced by the default one, so the editor has
  // something to show.
  const listOfMode = (mode: WheelOutcomeMode) => {
    const list = readWheelSegments(stored[mode] ?? (mode === outcomeMode ? stored.segments : null))
    return list.length > 0 ? list : fresh[mode]
  }
  // An empty stored text is kept; only a value that isn't a string falls back to the default.
  const textOr = (field: 'title' | 'subtitle') =>
    typeof stored[field] === 'string' ? stored[field] : fresh[field]
  // Later lines win. The stored fields cover the defaults first, then the values read above
  // replace their raw forms, so the spread of the record must stay before them.
  return {
    ...fresh,
    ...withoutMissingFields(stored),
    name: textOf(stored.name),
    title: textOr('title'),
    subtitle: textOr('subtitle'),
    outcomeMode,
    entries: listOfMode('entries'),
    rewards: listOfMode('rewards'),
    ...readWheelSettings(stored),
  }
}

/** The draft after the host picked a use case. */
export function withWheelUseCase(
  draft: SpinWheelPayload,
  useCase: WheelUseCase,
  words = inEnglish,
): SpinWheelPayload {
  // The annotation is needed: the rules have different fields, and the optional ones couldn't be
  // taken out of their bare union type.
  const { outcomeMode, source, title, subtitle }: UseCaseRule = USE_CASES[useCase]
  const spinsRewards = outcomeMode === 'rewards'
  // Picking a use case that spins rewards replaces the draft's rewards with presets, while entries
  // are left alone. From cohost_selector, a change to giveaway turns the source from all_viewers
  // into manual, but a change to discount keeps all_viewers.
  return {
    ...draft,
    useCase,
    outcomeMode,
    title: title ? words(title) : draft.title || words(text('Spin to win')),
    subtitle: subtitle ? words(subtitle) : draft.subtitle,
    rewards: spinsRewards ? rewardPresetsForUseCase(useCase, words) : draft.rewards,
    eligibility: {
      ...draft.eligibility,
      source: source ?? (spinsRewards ? draft.eligibility.source : 'manual'),
      requirePurchase: useCase === 'buyer_winner',
    },
  }
}

/** The segment that is added to a list of this length. */
export function createWheelSegment(
  mode: WheelOutcomeMode,
  length: number,
  words = inEnglish,
): SpinWheelSegment {
  const isEntry = mode === 'entries'
  // The number in the label and the color both come from the length: a list of five gets "Entry 6"
  // in the first color, as 5 % 5 is 0.
  return {
    id: createWheelItemId(isEntry ? 'entry' : 'reward'),
    label: `${words(isEntry ? text('Entry') : text('Reward'))} ${length + 1}`,
    type: isEntry ? 'entry' : 'custom',
    description: '',
    code: '',
    weight: 1,
    color: SPIN_SEGMENT_PALETTE[length % SPIN_SEGMENT_PALETTE.length]!,
  }
}

/**
 * Drops segments whose label is blank. The labels that remain aren't trimmed.
 */
const labeled = (list: SpinWheelSegment[]) => list.filter(({ label }) => label.trim())

/** A wheel needs a name, a title and two labeled segments to spin. */
export const canSaveSpinWheel = (draft: SpinWheelPayload): boolean =>
  Boolean(draft.name.trim() && draft.title.trim()) && labeled(draft[draft.outcomeMode]).length >= 2

/** The record to store. */
export const buildSpinWheelPayload = (draft: SpinWheelPayload): SpinWheelPayload => ({
  ...draft,
  name: draft.name.trim(),
  title: draft.title.trim(),
  entries: labeled(draft.entries),
  rewards: labeled(draft.rewards),
})
