// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { parseCsv } from '@/lib/csv/readCsv'
import { normalizeAttributionSettings } from '@/public/model/landing/attributionSettings'
import {
  buildCampaignCopy,
  buildCampaignEdit,
  buildCampaignPayload,
  campaignToFormState,
  seatsOf,
} from './record/campaign'
import { figuresOfLinks, leaderboardCsv, rankLinks, revenueText } from './report/attributionFigures'
import { buildShareLinkUrl, readMemberRows, type ShareLink, topLinksOf } from './share-links/shareLinks'
import { isLinkable } from './wizard/steps'

// Goes the whole way from a stored record through the form state to the payload, since each half
// may change a value.
it('saves a campaign with its start, a known layout, and without the seats that were left', () => {
  const stored = {
    id: 'abcdefABC123',
    title: ' Spring Clinic! ',
    status: 'upcoming',
    layout_type: 'gone',
    date_time_start: '2027-03-01T16:30:00.000Z',
    capacity_remaining: 12,
    settings: { preferred_layout_type: 'gone', preferredLayoutType: 'gone' },
  }
  const payload = buildCampaignPayload(campaignToFormState(stored), 'me')
  // The title is trimmed for the name. The slug is made from its words in lower case without the
  // punctuation, followed by the last six characters of the id: 'abcdefABC123' gives 'abc123'. The
  // status 'upcoming' is saved as 'scheduled', and a total that was never set stays null.
  expect(payload).toMatchObject({
    name: 'Spring Clinic!',
    status: 'scheduled',
    landingPageSlug: 'spring-clinic-abc123',
    date_time_start: stored.date_time_start,
    capacity_total: null,
    seats_threshold_warning: 10,
  })
  // toEqual compares the whole object, so the second spelling of the unknown layout must be gone
  // and not merely be overruled.
  expect(payload.settings).toEqual({ preferred_layout_type: 'editorial_event' })
  expect(payload).not.toHaveProperty('capacity_remaining')
})

it('leaves an event of the event form its owner, its template and its editor, also in a copy', () => {
  // 'standard' has to survive here, whereas the unknown layout 'gone' in the test above is
  // replaced.
  const stored = { id: '1', title: 'Yoga', layout_type: 'standard', own_session_id: 's1', userId: 'me' }
  const template = { layout_type: 'standard', settings: { preferred_layout_type: 'standard' } }
  const form = campaignToFormState(stored)
  const edit = buildCampaignEdit({ ...form, description: 'On the lawn' }, 'me', stored)
  expect(edit).toMatchObject({ ...template, description: 'On the lawn' })
  expect(edit).not.toHaveProperty('landingPageSlug')
  expect(buildCampaignCopy(stored, 'me', 'Copy')).toMatchObject(template)
  // Choosing another layout does change the template. The edit is made by 'a colleague', yet the
  // owner remains the one in `stored`.
  const other = buildCampaignEdit({ ...form, layout_type: 'agenda_first' }, 'a colleague', stored)
  expect(other.userId).toBe('me')
  expect(other.settings).toEqual({ preferred_layout_type: 'agenda_first' })
})

// Two payloads of one form must be equal, so nothing in them may depend on the clock or on chance.
it('sends a new campaign the same way again, so that a lost answer does not lead to a second one', () => {
  const form = { ...campaignToFormState(), name: 'Launch' }
  expect(buildCampaignPayload(form, 'me')).toEqual(buildCampaignPayload(form, 'me'))
})

// A session with a limit of 0 is unlimited and gives null. Otherwise the smaller of the two totals
// counts, less the seats taken: 10 of the campaign against 20 of the session leaves 10 - 6 = 4,
// while 50 against 20 leaves 20 - 6 = 14. With no figures from a session, the campaign's own
// stored 44 of 50 are used.
it.each([
  ['has no limit', {}, { limit: 0, taken: 6 }, null],
  ['goes by its session', {}, { limit: 20, taken: 6 }, { left: 14, total: 20 }],
  ['offers fewer', { capacity_total: 10 }, { limit: 20, taken: 6 }, { left: 4, total: 10 }],
  ['offers more', { capacity_total: 50 }, { limit: 20, taken: 6 }, { left: 14, total: 20 }],
  ['has no session', { capacity_total: 50, capacity_remaining: 44 }, undefined, { left: 44, total: 50 }],
])('counts the seats of a campaign that %s', (_, campaign, seats, expected) => {
  expect(seatsOf(campaign, { registration: { seats } })).toEqual(expected)
})

/**
 * Has no end date, so the series still goes on however long ago its first date was.
 */
const WEEKLY = { recurringEvent: true, frequency: 'weekly', scheduled_start: '2020-01-06T10:00:00Z' }

// Each row lists the formats for which the session may be chosen. A replay makes a finished
// session fit for 'evergreen' alone. For a series the end date matters, not the first date: one
// that ended on 2020-01-31 fits neither format.
it.each([
  ['planned', { status: 'scheduled' }, ['live', 'evergreen']],
  ['somebody else’s', { status: 'scheduled', hostedOnly: true }, []],
  ['over', { status: 'completed' }, []],
  ['over, with a replay', { status: 'completed', replay_status: 'ready' }, ['evergreen']],
  ['a series whose first date is over', { ...WEEKLY, status: 'completed' }, ['live', 'evergreen']],
  ['a series that is over', { ...WEEKLY, status: 'completed', recurrenceEndDate: '2020-01-31' }, []],
  ['a cancelled series', { ...WEEKLY, status: 'cancelled' }, []],
  ['over, and linked already', { id: 'linked', status: 'completed' }, ['live', 'evergreen']],
])('a campaign can be for a session that is %s, by its format', (_, session, formats) => {
  // The campaign is linked to 'linked', the id that the last row alone has. That session stays
  // available although it is over, so that an existing choice does not drop out.
  const canBeFor = (format: string) => isLinkable(session, { format, linked_meeting_id: 'linked' })
  expect(['live', 'evergreen'].filter(canBeFor)).toEqual(formats)
})

it('makes a copy that is the own, unfeatured draft of the user in every spelling', () => {
  // Each flag is set in both spellings, because a copy that cleared just one would still carry the
  // other.
  const marks = { is_template: true, isTemplate: true, is_global_default: true, isGlobalDefault: true }
  const source = {
    id: '1',
    title: 'Launch',
    user_id: 'other',
    userId: 'other',
    hero_bullets: ['a'],
    ...marks,
  }
  const copy = buildCampaignCopy(source, 'me', 'Copy')
  expect(copy).toMatchObject({
    title: 'Launch Copy',
    userId: 'me',
    is_template: false,
    is_global_default: false,
    hero_bullets: ['a'],
  })
  // The copy keeps one spelling of each field, and the id of the source must not come along, as
  // that would name the original record.
  for (const stale of ['id', 'user_id', 'isTemplate', 'isGlobalDefault'])
    expect(copy).not.toHaveProperty(stale)
})

// No settings at all give the defaults. A tier that is switched on counts as enabled unless
// `enabled` is explicitly false. A window of 36 hours becomes the longer '48h', a cap of '2.5'
// becomes the whole number 2, and a cap of 0 is read as no cap, null.
it.each([
  [null, { enabled: false, attribution_model: 'first_touch', attribution_window: '7d', tier2_cap: null }],
  [
    { tier2_enabled: true, tier1Enabled: true },
    { enabled: true, tier_structure: 'two_tier' },
  ],
  [
    { attribution_window_hours: 36, tier2Cap: '2.5' },
    { attribution_window: '48h', tier2_cap: 2 },
  ],
  [
    { enabled: false, tier1Enabled: true, tier2_cap: 0 },
    { enabled: false, tier2_cap: null },
  ],
])('reads the settings %j', (stored, settings) =>
  expect(normalizeAttributionSettings(stored)).toMatchObject(settings),
)

it('imports members whose names hold commas, and refuses a file without addresses', () => {
  // The header is found despite its capital and the space after it, the quoted comma stays within
  // the name, and the row of 'Nobody', which has no address, is left out. A missing column for
  // first names gives an empty one.
  expect(readMemberRows(parseCsv('last_name, Email \n"Roth, Jr.",bo@x.org\nNobody,'))).toEqual([
    { email: 'bo@x.org', first_name: '', last_name: 'Roth, Jr.' },
  ])
  expect(() => readMemberRows([])).toThrow('"email" column')
})

/**
 * `id` and `link_id` differ on purpose, 'a' and 'link-a', so a test can tell which of them a
 * function matches by. The token equals the id, which lets `parent_token: 'a'` point to link('a').
 */
const link = (id: string, more: Partial<ShareLink> = {}): ShareLink => ({
  id,
  link_id: `link-${id}`,
  event_id: 'e',
  token: id,
  holder_email: `${id}@x.org`,
  holder_type: 'tier1',
  status: 'active',
  ...more,
})

it('names the parent in the address of a second-tier link only', () => {
  // The pattern ends with `$`, so a `src` after the `ref` would fail the test.
  expect(buildShareLinkUrl(link('a'))).toMatch(/\?id=e&ref=a$/)
  expect(buildShareLinkUrl(link('b', { parent_token: 'a' }))).toMatch(/\?id=e&ref=b&src=a$/)
})

it('still lists a second-tier link whose first-tier link was removed', () => {
  const links = [link('a'), link('b', { holder_type: 'tier2', parent_token: 'a' })]
  const leftBehind = link('d', { holder_type: 'tier2', parent_token: 'removed' })
  // 'b' is missing from the result because its parent 'a' is in the list. No link has the token
  // 'removed', so 'd' is listed at the top instead of vanishing.
  expect(topLinksOf([...links, leftBehind])).toEqual([links[0], leftBehind])
})

it('never adds up amounts of several currencies', () => {
  const sale = { conversion_type: 'purchase', sale_currency: 'EUR' } as const
  const figures = figuresOfLinks(
    [link('a'), link('b')],
    [],
    [
      { ...sale, link_id: 'a', sale_amount: 20 },
      { ...sale, link_id: 'b', sale_amount: 12 },
      { ...sale, link_id: 'b', sale_amount: 9, sale_currency: 'USD' },
    ],
  )
  const ranked = rankLinks(figures, 'revenue')
  // The order shows that nothing was added up: 12 + 9 = 21 would have put 'b' before 'a' with its
  // 20. The screen uses currency signs and the export uses codes.
  expect(ranked.map(({ revenue }) => revenueText(revenue))).toEqual(['€20.00', '€12.00 + $9.00'])
  expect(leaderboardCsv(ranked)).toContain('"12.00 EUR + 9.00 USD"')
})

it('adds up a link by either of its ids, ranks ties in their order, and exports no formula', () => {
  // The click on 'gone' and the registration without a link belong to none of the three links and
  // must not turn up in their figures.
  const figures = figuresOfLinks(
    [link('a'), link('b'), link('c', { holder_name: '=1+1' })],
    [{ link_id: 'link-b' }, { link_id: 'gone' }],
    [
      { link_id: 'c', conversion_type: 'purchase', sale_amount: 1234 },
      { link_id: 'link-c', conversion_type: 'purchase', sale_amount: 0.5 },
      { conversion_type: 'registration', track: 'organic' },
    ],
  )
  // 'b' has the one click that counts; 'a' and 'c' both have none and keep the order in which they
  // were given.
  expect(rankLinks(figures, 'clicks').map(({ id }) => id)).toEqual(['b', 'a', 'c'])
  // The two sales name the link once by `id` and once by `link_id`, yet both count: 2 sales and
  // 1234 + 0.5 = 1234.50. The apostrophe before the name makes a spreadsheet read `=1+1` as text.
  expect(leaderboardCsv(rankLinks(figures, 'revenue'))).toContain(
    `"1","'=1+1","c@x.org","","tier1","0","0","2","1234.50"`,
  )
})
