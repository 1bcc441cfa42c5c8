/*
 * Turns the list in a request into a leaderboard or a spin wheel. Both paths cut links and
 * headings away, split the rest into items and fall back to samples when the items are of no use.
 * The two `lacks` checks run the same parsing as the builders, so their answer agrees with what
 * would be built; a change to the parsing has to stay in the shared helpers.
 */
import { cutText } from '@protocol/fields'
import { readLeaderboard } from '../../records/leaderboard'
import { readWheelSettings } from '../../records/wheel/spinWheel'
import { createDefaultSpinWheel, type SpinWheelPayload } from '../../records/wheel/wheelDraft'
import { splitWendroList, titleCaseWords } from '../reading/requestWords'
import { kitFont, resolveWendroBrandColors } from './brandColors'

const PLACEHOLDER_NAMES = ['Ava', 'Ben', 'Chloe', 'Diego']

/** The items of a request. Links are none, and neither is the heading before a colon. */
const itemsOf = (request: string) =>
  splitWendroList(request.replaceAll(/https?:\/\/\S+/gi, '').replace(/^[^,:\n]*:\s/, ''))

/**
 * Falls from first to last, so sample boards are ranked already. Its length also caps how many
 * names a sample board takes.
 */
const SCORES = [420, 318, 289, 210, 144]
const ABOUT_THE_BOARD = /leaderboard|\btop\d*\b|points|score/i

/** An element's title on stage: its name up to where the list of items begins. */
const titleOf = (name: string) => name.replace(/(?::| (?:For|With|Between|Among|Of) (?=[^,]*,)).*/, '')

/**
 * The name is matched lazily and the score must end the item: "Team 7 - 30" gives "Team 7" and 30,
 * not "Team" and 7.
 */
const NAME_AND_SCORE = /^(.+?)[\s:=-]+(\d+)(?: ?(?:points?|pts))?$/i

/** The request's names with their scores, best first. Empty if any score is missing. */
function scoredEntries(items: readonly string[]) {
  const entries = items.flatMap((item) => {
    const [, name, score] = NAME_AND_SCORE.exec(item) ?? []
    // Without the second test "Top 5" would become a player called "Top" with 5 points.
    return name && !ABOUT_THE_BOARD.test(name) ? { name, score: Number(score), change: 0 } : []
  })
  // A dropped item makes the lengths differ, so one missing score empties the whole result. Equal
  // scores keep the request's order, because the sort is stable.
  return entries.length === items.length ? entries.toSorted((one, other) => other.score - one.score) : []
}

/** The request's names in its order, with sample scores to fill in. */
function sampleEntries(items: readonly string[]) {
  const named = items.filter((item) => !ABOUT_THE_BOARD.test(item)).slice(0, SCORES.length)
  // With no names left this gives Ava 420, Ben 318 and Chloe 289. The first row alone gets a
  // change, of 12.
  return (named.length > 0 ? named : PLACEHOLDER_NAMES.slice(0, 3)).map((name, index) => ({
    name,
    score: SCORES[index],
    change: index === 0 ? 12 : 0,
  }))
}

/**
 * The opening is cut only if a comma follows: "Leaderboard for Ava, Ben" keeps the two names,
 * while "Leaderboard for top chatters" stays whole and is later dropped as a description of the
 * board.
 */
const boardItemsOf = (request: string) =>
  itemsOf(request.replace(/^[^,:\n]*board (?:for|with|of) (?=[^,]*,)/i, '')).map((item) =>
    item.replace(/^@/, ''),
  )

/** Whether a board would show samples, because the request has no scores. */
export const lacksScores = (request: string): boolean => scoredEntries(boardItemsOf(request)).length === 0

/** A board of the people that the request names. */
export function buildWendroLeaderboard(request: string, name: string) {
  const items = boardItemsOf(request)
  const scored = scoredEntries(items)
  const entries = scored.length > 0 ? scored : sampleEntries(items)
  // At least three positions are set, even for one or two entries.
  return readLeaderboard({
    name,
    title: titleOf(name),
    manual_entries: entries,
    positions_count: Math.max(3, entries.length),
    display_format: 'compact',
    show_change: true,
  })
}

const MAX_SEGMENTS = 8
/**
 * Greedy up to the last wheel word before a comma or colon. A "for" after it is left standing and
 * goes with `WHEEL_WORDS`: "Giveaway wheel for Ava, Ben" becomes " for Ava, Ben", then "Ava" and
 * "Ben".
 */
const WHEEL_ORDER =
  /^[^,:\n]*\b(?:wheel|raffle|winner|r[uo]leta|sortei?o)\b(?:\s+(?:between|among|from|of|con|com|entre|para)\b)?/i
const WHEEL_WORDS = /\b(?:spin\s*wheel|giveaway|winner|picker|discount|reward|wheel|for)\b/gi
const REWARD_WORDS = /\b(?:discount|coupon|promo|reward|prize|shipping|gift|bonus|offer|credit)\b|[%$]/i
const PEOPLE_WORDS =
  /\b(?:viewer|audience|winner|name|person|people|question|hand|co-?host|giveaway|random picker)\b/i
const MORE_COLORS = ['#fbbf24', '#22d3ee', '#f472b6', '#a78bfa']

/**
 * The `texts` are spread into the payload, so their keys must be payload fields.
 */
const WHEEL_MODES = {
  entries: {
    placeholders: PLACEHOLDER_NAMES,
    segment: { prefix: 'entry', description: 'Manual entry', type: 'entry' },
    texts: { subtitle: 'The wheel chooses live.', winnerMessage: 'Winner selected' },
    source: 'manual',
  },
  rewards: {
    placeholders: ['10% off', '20% off', 'Free shipping', 'Bonus gift'],
    segment: { prefix: 'reward', description: 'Live reward', type: 'custom' },
    texts: { subtitle: 'Reveal the next reward live.', winnerMessage: 'Reward unlocked' },
    source: 'all_viewers',
  },
}

const isName = (item: string) => !REWARD_WORDS.test(item) && !/\d|\b(?:off|vip)\b/i.test(item)

/**
 * "10% off" gives "10OFF" and "Free shipping" gives "FREESHIPPING", which just fills the 12
 * characters. Rewards without one of these words get an empty code.
 */
const codeFor = (reward: string) =>
  /%|shipping|bonus|gift|vip/i.test(reward)
    ? cutText(reward.toUpperCase().replaceAll(/[^A-Z\d]/g, ''), 12)
    : ''

function wheelItemsOf(request: string): readonly string[] {
  const items = itemsOf(request.replace(WHEEL_ORDER, ''))
    .map((item) => item.replaceAll(WHEEL_WORDS, '').trim())
    .filter(Boolean)
    .slice(0, MAX_SEGMENTS)
  // "with the names of Ava" becomes "Ava". The cut list is used only if each item then reads as a
  // name; otherwise the items stay as they were.
  const names = items.map((item) => item.replace(/^with (?:the names (?:of )?)?/i, ''))
  return names.every(isName) ? names : items
}

/** Whether the wheel would show samples, because the request names no segments. */
export const lacksSegments = (request: string): boolean => wheelItemsOf(request).length <= 1

/** A wheel of the request's items: rewards if it speaks of prizes, not of people, else entries. */
export function buildWendroSpinWheel(request: string, name: string, kit: unknown): SpinWheelPayload {
  const items = wheelItemsOf(request)
  const isNameList = items.length > 1 && items.every(isName)
  // People outrank prizes: "Prize wheel for Ava, Ben" is a list of names and so spins entries,
  // although it says "prize".
  const isAboutPeople = isNameList || PEOPLE_WORDS.test(request)
  const spinsRewards = REWARD_WORDS.test(request) && !isAboutPeople
  const outcomeMode = spinsRewards ? 'rewards' : 'entries'
  const { placeholders, segment, texts, source } = WHEEL_MODES[outcomeMode]
  const { primary, secondary, accent } = resolveWendroBrandColors(kit)
  const colors = [primary, accent, ...MORE_COLORS]
  // One item makes no wheel, so the placeholders replace it. All segments weigh the same, and the
  // six colors repeat from the seventh segment on.
  const segments = (items.length > 1 ? items : placeholders).map((item, index) => ({
    id: `${segment.prefix}-${index + 1}`,
    label: cutText(titleCaseWords(item), 36),
    description: segment.description,
    code: spinsRewards ? codeFor(item) : '',
    type: segment.type,
    weight: 1,
    color: colors[index % colors.length] ?? primary,
  }))
  const usual = createDefaultSpinWheel()
  // Later spreads win: the mode's texts replace the defaults, and the settings read last replace
  // both. Only the list of the chosen mode is filled.
  return {
    ...usual,
    ...texts,
    name,
    title: titleOf(name) || usual.title,
    useCase: /discount/i.test(request) ? 'discount' : 'giveaway',
    outcomeMode,
    entries: spinsRewards ? [] : segments,
    rewards: spinsRewards ? segments : [],
    ...readWheelSettings({
      eligibility: { source, requirePurchase: /buyer|purchase|customer/i.test(request) },
      display: {
        position: /fullscreen/i.test(request) ? 'fullscreen' : 'center',
        size: /large|big|fullscreen/i.test(request) ? 'large' : 'standard',
      },
      branding: {
        primaryColor: primary,
        accentColor: accent,
        backgroundColor: secondary,
        fontFamily: kitFont(kit) || undefined,
      },
    }),
  }
}
