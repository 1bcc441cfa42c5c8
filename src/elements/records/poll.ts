import {
  choiceOf,
  firstField,
  firstText,
  isRecord,
  listOf,
  numberOf,
  recordOf,
  textOf,
  type AnyRecord,
  firstFilled,
} from '@protocol/fields'

const POLL_OPTION_COLORS = ['#6a1fbf', '#00c853', '#ff6b6b', '#ffd93d', '#4ecdc4', '#ff9f43'] as const
export const POLL_OPTION_COUNT = { min: 2, max: 10 } as const

export interface PollOption {
  text: string
  image_url: string
  color: string
  votes: number
}

const DEFAULTS = {
  rating_settings: { scale_type: 'stars', max_value: 5, min_label: 'Poor', max_label: 'Excellent' },
  open_text_settings: { character_limit: 200, moderation: false, anonymous: true },
  appearance: {
    position: 'bottom_center',
    size: 'medium',
    background_color: '#001233ee',
    text_color: '#ffffff',
    accent_color: '#6a1fbf',
    border_enabled: true,
    animation: 'fade',
  },
  duration: { always_visible: true, seconds: 60, show_countdown: true },
  results_settings: {
    show_immediately: true,
    show_after_voting: false,
    hide_until_closed: false,
    display_type: 'bar',
    anonymous_voting: true,
    /** -1 when no answer is the correct one. */
    correct_answer_index: -1,
  },
}

/** The data of a classic poll. */
export type PollPayload = typeof DEFAULTS & {
  name: string
  question: string
  poll_type: string
  options: PollOption[]
  appearance: { font_family?: string }
  status: string
  total_votes: number
  votes: readonly unknown[]
}

/** An option in the color of its place. */
export const createPollOption = (text: string, index: number): PollOption => ({
  text,
  image_url: '',
  color: POLL_OPTION_COLORS[index % POLL_OPTION_COLORS.length] ?? POLL_OPTION_COLORS[0],
  votes: 0,
})

function readOption(entry: unknown, index: number): PollOption {
  const option = isRecord(entry) ? entry : { text: entry }
  const blank = createPollOption(firstText(option, 'text', 'value', 'label'), index)
  return {
    ...blank,
    image_url: firstFilled(option.image_url, option.imageUrl),
    color: textOf(option.color) || blank.color,
    votes: numberOf(option.votes),
  }
}

/** Two to ten options with a text; "Yes" and "No" when fewer are usable. */
export function readPollOptions(stored: unknown): PollOption[] {
  const options = listOf(stored)
    .map(readOption)
    .filter(({ text }) => text)
  return options.length < POLL_OPTION_COUNT.min
    ? ['Yes', 'No'].map(createPollOption)
    : options.slice(0, POLL_OPTION_COUNT.max)
}

function readDuration(stored: unknown): PollPayload['duration'] {
  const duration = isRecord(stored) ? stored : { seconds: stored }
  return {
    always_visible: choiceOf(duration.always_visible, [false], true),
    seconds: numberOf(duration.seconds) || DEFAULTS.duration.seconds,
    show_countdown: choiceOf(duration.show_countdown, [false], true),
  }
}

/** A whole poll from whatever a record holds of one. */
export function readPoll(
  stored: unknown,
  { name = 'Quick poll', accentColor = DEFAULTS.appearance.accent_color } = {},
): PollPayload {
  const data = recordOf(stored)
  const group = (...names: string[]): AnyRecord => recordOf(firstField(data, ...names))
  return {
    name: textOf(data.name) || name,
    question: firstFilled(data.question, data.headline, 'What should we cover next?'),
    poll_type: firstFilled(data.poll_type, data.pollType, 'multiple_choice'),
    options: readPollOptions(data.options),
    rating_settings: { ...DEFAULTS.rating_settings, ...group('rating_settings', 'ratingSettings') },
    open_text_settings: {
      ...DEFAULTS.open_text_settings,
      ...group('open_text_settings', 'openTextSettings'),
    },
    appearance: { ...DEFAULTS.appearance, accent_color: accentColor, ...group('appearance') },
    duration: readDuration(data.duration),
    results_settings: { ...DEFAULTS.results_settings, ...group('results_settings', 'resultsSettings') },
    status: textOf(data.status) || 'draft',
    total_votes: numberOf(data.total_votes),
    votes: listOf(data.votes),
  }
}

/** The text of each answer, also for yes/no polls and ratings, which store none. */
export function pollAnswerTexts({ poll_type: kind, options, rating_settings: rating }: AnyRecord): string[] {
  if (kind === 'yes_no') return ['Yes', 'No']
  if (kind !== 'rating') return listOf(options).map((option, index) => readOption(option, index).text)
  const stars = Math.min(10, Math.max(2, numberOf(recordOf(rating).max_value) || 5))
  return Array.from({ length: stars }, (_, index) => (index === 0 ? '1 Star' : `${index + 1} Stars`))
}

/**
 * Returns a function that says where a chosen answer stands now. Another order may have moved it; one
 * whose words have changed keeps its place.
 */
export function followAnswers(texts: readonly string[]) {
  const places = new Map<string, number>()
  for (const [place, text] of texts.entries()) if (text && !places.has(text)) places.set(text, place)
  return ({ place, text }: { place: number; text: string }): number =>
    texts[place] === text ? place : (places.get(text) ?? place)
}

/** A vote in a poll. */
export interface Ballot {
  optionIndices: number[]
  /** The answers as the voter has read them: the host may put them in another order meanwhile. */
  optionTexts: string[]
  /** The showing that the vote is for. By the time it arrives, the next question may be asked. */
  pollRound: string
}

export function fillBallot(data: AnyRecord, optionIndices: number[]): Ballot {
  const texts = pollAnswerTexts(data)
  const optionTexts = optionIndices.map((index) => texts[index] ?? '')
  return { optionIndices, optionTexts, pollRound: textOf(data._pollRound) }
}
