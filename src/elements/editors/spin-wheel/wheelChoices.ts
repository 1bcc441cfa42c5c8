/*
 * Holds the fixed choices from which the spin wheel editor builds its cards, selects, toggles and
 * color inputs. An option pairs what the draft keeps, a value or a field name, with the words the
 * user reads. Those words are wrapped in text when the module loads and translated at render in
 * wheelSteps.tsx, through translateLabels or t, so the lists need no hook. The steps compare the
 * values with the draft or use the field names as keys into it, so renaming one changes which
 * drafts it matches.
 */
import {
  ArrowUpFromLine,
  Blend,
  Download,
  Gift,
  MessageCircleQuestion,
  Move,
  Percent,
  ShoppingBag,
  Sparkles,
  UserPlus,
  Users,
  Zap,
} from 'lucide-react'
import { text } from '@/lib/language/translate'

export const WHEEL_STEPS = [
  { id: 'setup', label: text('Setup'), description: text('Name the wheel and say what it is for') },
  { id: 'contents', label: text('Contents'), description: text('Choose what is on the wheel') },
  { id: 'reveal', label: text('Reveal'), description: text('Decide how the result is shown') },
  { id: 'style', label: text('Style'), description: text('Choose how it looks') },
]

/**
 * ContentsStep tests for 'all_viewers' by name to show its note about the audience, so that string
 * must stay the same in both places.
 */
export const ENTRY_SOURCES = [
  { value: 'manual', label: text('Manual entries') },
  { value: 'all_viewers', label: text('Everybody in the audience') },
]

/**
 * The value is matched against draft.useCase, handed to withWheelUseCase on a click and built into
 * the card's test id, for example spin-wheel-use-case-giveaway.
 */
export const USE_CASES = [
  { value: 'giveaway', icon: Gift, label: text('Giveaway'), description: text('Draw a winner') },
  { value: 'discount', icon: Percent, label: text('Discount'), description: text('Unlock a coupon') },
  { value: 'flash_deal', icon: Zap, label: text('Flash deal'), description: text('Reveal the next deal') },
  {
    value: 'digital_reward',
    icon: Download,
    label: text('Digital reward'),
    description: text('Access, downloads and perks'),
  },
  {
    value: 'cohost_selector',
    icon: UserPlus,
    label: text('Co-host selector'),
    description: text('Pick who joins next'),
  },
  {
    value: 'qa_randomizer',
    icon: MessageCircleQuestion,
    label: text('Question selector'),
    description: text('Pick the next question'),
  },
  {
    value: 'buyer_winner',
    icon: ShoppingBag,
    label: text('Buyer draw'),
    description: text('Reward one of the buyers you list'),
  },
] as const

/**
 * These values are also the names of the two lists in the draft: ContentsStep reads draft[mode]
 * and writes back under the same key. A new mode therefore needs a list of the same name in the
 * draft.
 */
export const OUTCOME_MODES = [
  {
    value: 'entries',
    icon: Users,
    label: text('Spin entries'),
    description: text('Pick a person, question, or buyer'),
  },
  {
    value: 'rewards',
    icon: Gift,
    label: text('Spin rewards'),
    description: text('Reveal discounts, deals, or bonuses'),
  },
] as const

/**
 * The field is a key of draft.eligibility, and as const keeps it a literal type so that RevealStep
 * can index with it.
 */
export const ELIGIBILITY_SWITCHES = [
  {
    field: 'requireApproval',
    label: text('Host approval before reveal'),
    description: text('Keep the result host-controlled before announcing it.'),
  },
] as const

/**
 * Same shape as the eligibility switches, but these fields are keys of draft.display, so
 * RevealStep patches them into another group.
 */
export const DISPLAY_SWITCHES = [
  {
    field: 'showWinnerCode',
    label: text('Show winning code'),
    description: text('Display coupon or reward codes after the spin.'),
  },
  {
    field: 'showSegmentLabels',
    label: text('Show wheel labels'),
    description: text('Show segment names directly on the wheel.'),
  },
  {
    field: 'confetti',
    label: text('Celebration reveal'),
    description: text('Use a stronger reveal treatment for the result.'),
  },
  {
    field: 'sound',
    label: text('Sound cue'),
    description: text('Play a chime with the result.'),
  },
] as const

/**
 * The fields are keys of draft.branding. StyleStep translates these labels one at a time with t.
 */
export const COLOR_FIELDS = [
  { field: 'primaryColor', label: text('Primary') },
  { field: 'accentColor', label: text('Accent') },
  { field: 'backgroundColor', label: text('Background') },
] as const

export const SIZES = [
  { value: 'standard', label: text('Standard') },
  { value: 'large', label: text('Large') },
]

export const PLACEMENTS = [
  { value: 'center', icon: Move, label: text('Center') },
  { value: 'bottom_center', icon: Move, label: text('Bottom center') },
  { value: 'side_panel', icon: Move, label: text('Side panel') },
  { value: 'fullscreen', icon: Move, label: text('Fullscreen') },
] as const

export const ANIMATIONS = [
  { value: 'pop', icon: Sparkles, label: text('Pop') },
  { value: 'slide', icon: ArrowUpFromLine, label: text('Slide') },
  { value: 'fade', icon: Blend, label: text('Fade') },
]
