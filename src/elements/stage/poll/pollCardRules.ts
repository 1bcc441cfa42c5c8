/*
 * Works out what a poll card shows, without rendering anything: its look, its options with their
 * votes, who may see results and how the card moves. The poll data is loosely typed, so the
 * readers check values and fill gaps with defaults. The tally builds the option faces first and
 * then joins votes to them by index, which makes the order of the stored options matter.
 */
import { choiceOf, listOf, numberOf, recordOf, textOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { oneDecimal } from '@/lib/language/oneDecimal'
import type { Translate } from '@/lib/language/translate'
import type { ComeAndGo } from '../useComeAndGo'

const POLL_CARD_POSITIONS = [
  'bottom_center',
  'bottom_left',
  'bottom_right',
  'top_center',
  'top_left',
  'top_right',
  'center',
  'side_panel',
  'fullscreen',
] as const
const POLL_CARD_SIZES = { small: '18rem', medium: '24rem', large: '500px' } as const
/**
 * Matched to options by index. From the eleventh option on, each sample count is 1.
 */
const PREVIEW_POLL_VOTES = [42, 28, 18, 12, 9, 7, 5, 4, 3, 2]
const PURPLE = '#6a1fbf'
const GREEN = '#00c853'

export type PollPosition = (typeof POLL_CARD_POSITIONS)[number]

export interface DrawnOption {
  text: string
  color: string
  votes: number
  /** Whole percent. */
  share: number
}

/** Lets only colors into a style: an address there would be fetched by every viewer's page. */
const colorOf = (value: unknown, fallback = '') =>
  /^(?:#[\da-f]{3,8}|[a-z]+|(?:rgb|hsl)a?\([\d\s.,%/]+\))$/i.test(textOf(value)) ? textOf(value) : fallback

/** A poll's appearance with every gap filled. */
export function readPollLook(data: AnyRecord) {
  const look = recordOf(data.appearance)
  return {
    position: choiceOf(look.position, POLL_CARD_POSITIONS, 'center'),
    width: POLL_CARD_SIZES[choiceOf(look.size, ['small', 'large'], 'medium')],
    animation: textOf(look.animation),
    text: colorOf(look.text_color, '#ffffff'),
    accent: colorOf(look.accent_color, PURPLE),
    background: colorOf(look.background_color, '#001233ee'),
    hasBorder: look.border_enabled !== false,
    radius: numberOf(look.border_radius, 20),
  }
}

/**
 * Gives the text and color of each option. Polls of the kinds yes_no and rating have fixed faces
 * and ignore the stored texts.
 */
function optionFaces(data: AnyRecord, t: Translate): { text: string; color: string }[] {
  if (data.poll_type === 'yes_no')
    return [
      { text: t('Yes'), color: GREEN },
      { text: t('No'), color: '#ff6b6b' },
    ]
  if (data.poll_type === 'rating') {
    // Keeps the number of stars from 2 to 10: 0 becomes 5, 1 becomes 2 and 12 becomes 10.
    const stars = Math.min(10, Math.max(2, numberOf(recordOf(data.rating_settings).max_value) || 5))
    return Array.from({ length: stars }, (_, index) => ({
      text: index === 0 ? t('1 Star') : t('{count} Stars', { count: index + 1 }),
      color: readPollLook(data).accent,
    }))
  }
  const stored = listOf(data.options).map((option) =>
    typeof option === 'string' ? { text: option } : recordOf(option),
  )
  // One option with a text is enough to keep the whole stored list, and blank ones are then named
  // by their place, such as "Option 2". If all are blank, two default options replace them.
  const faces = stored.some(({ text }) => trimmedTextOf(text))
    ? stored
    : [{ color: PURPLE }, { color: GREEN }]
  return faces.map(({ text, color }: AnyRecord, index) => ({
    text: trimmedTextOf(text) || t('Option {number}', { number: index + 1 }),
    color: colorOf(color),
  }))
}

/** The options as they are drawn, with their votes. A poll that asks for it shows sample votes until there are real ones. */
export function tallyPoll(data: AnyRecord, t: Translate) {
  const faces = optionFaces(data, t)
  // Votes come from the stored options even where the faces do not, so a rating keeps its votes
  // for three stars at index 2.
  const real = faces.map((_, index) => numberOf(recordOf(listOf(data.options)[index]).votes))
  // A single real vote ends the sample for all options.
  const isSample = data.preview_results && real.every((votes) => votes === 0)
  const counts = isSample ? real.map((_, index) => PREVIEW_POLL_VOTES[index] ?? 1) : real
  const total = counts.reduce((sum, votes) => sum + votes, 0)
  const options = faces.map((face, place): DrawnOption => {
    const votes = counts[place] ?? 0
    // Without votes the share is 0 and nothing is divided. Shares are rounded one by one and need
    // not add up to 100: three options with one vote each show 33, 33 and 33.
    return { ...face, votes, share: total && Math.round((votes / total) * 100) }
  })
  // Weighs each vote by its place, which is its number of stars in a rating. The sum is made for
  // other kinds too, where the card does not use the average.
  const stars = counts.reduce((sum, votes, index) => sum + votes * (index + 1), 0)
  return { options, total, average: total > 0 ? oneDecimal(stars / total) : null }
}

interface Viewer {
  isHost: boolean
  isPreview: boolean
  isRecorderMode: boolean
  hasVoted: boolean
}

/** Whether this viewer sees the counts. */
export function showsPollResults(
  data: AnyRecord,
  { isHost, isPreview, isRecorderMode, hasVoted }: Viewer,
): boolean {
  const {
    show_immediately: atOnce,
    show_after_voting: afterVote,
    hide_until_closed: isHeldBack,
  } = recordOf(data.results_settings)
  // The order of these checks matters. A preview that asks for sample votes shows them to anybody,
  // while a host in any other preview falls through to the rules for attendees.
  if (isPreview && data.preview_results) return true
  if (isHost && !isPreview) return true
  // A recorder cannot vote, so waiting for its vote would hide the results for good.
  if (isRecorderMode) return atOnce === true && !isHeldBack
  // An attendee has to vote first, even where results are shown immediately.
  return hasVoted && Boolean(atOnce || afterVote)
}

function slideOffset(position: PollPosition) {
  // Tested before the top and bottom, so top_right slides in from the right and not from above.
  if (position === 'side_panel' || position.endsWith('right')) return '24px 0'
  if (position.startsWith('top')) return '0 -24px'
  return position.startsWith('bottom') ? '0 24px' : '0 0'
}

/** How the card comes and goes. */
export function LivePollCardMotion(animation: string, position: PollPosition): ComeAndGo {
  const seconds = 0.28
  const small = { opacity: 0, scale: 0.92 }
  // Only the entrance bounces, and it starts a little smaller than a zoom does.
  if (animation === 'bounce')
    return { initial: { opacity: 0, scale: 0.88 }, exit: small, seconds, bounce: 0.35 }
  if (animation === 'zoom') return { initial: small, exit: small, seconds }
  // Any animation other than a slide, including an unknown name, fades in place.
  const away = { opacity: 0, translate: animation === 'slide' ? slideOffset(position) : '0 0' }
  return { initial: away, exit: away, seconds }
}
