/*
 * Renders the campaigns screen, or single forms and steps of it, and checks the words on the
 * screen or the request that a save sends. Where a test needs a server, fakeApi maps a method and
 * path to an answer, with '*' for the remaining requests, and what it returns can be searched for
 * the requests made. Steps that take their sessions as a prop are rendered without it.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import EventCampaignsSection from './EventCampaignsSection'
import { type Campaign, campaignToFormState } from './record/campaign'
import { AttributionSettingsForm } from './share-links/AttributionSettingsForm'
import { CampaignCreatedStep } from './wizard/CampaignCreatedStep'
import { EventStep, ReviewStep } from './wizard/stepScreens'

// Vitest moves this call above the imports, so the components get the fake user, too. Fixtures
// whose `userId` is 'me' belong to that user.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'me' } }) }))
// Without it, the screen of one test would still be in the document for the next, and a query for
// a single element could find two.
afterEach(cleanup)

it.each(['me', 'a colleague'])(
  'opens the editor of the campaign of %s that a link names, until it is closed',
  async (userId) => {
    // The ids are the positions in the list, so `edit=1` in the address names 'Autumn tour', the
    // second campaign.
    const campaigns = ['Launch week', 'Autumn tour'].map((title, id) => ({
      id: `${id}`,
      title,
      userId,
      // No layout has this name, but every object has such a field.
      layout_type: '__proto__',
    }))
    fakeApi({ 'GET /entities/event': () => campaigns, '*': () => [] })
    render(
      <WithQueries>
        <MemoryRouter initialEntries={['/Dashboard?tab=event-landing&edit=1']}>
          <EventCampaignsSection />
        </MemoryRouter>
      </WithQueries>,
    )
    const editor = await screen.findByRole('dialog', { name: 'Edit Event Campaign' })
    // The title in a field shows that the linked campaign was opened and not simply the first one.
    expect(await screen.findByDisplayValue('Autumn tour')).not.toBeNull()
    // Closing has to take `edit` out of the address as well, or the section would derive the same
    // editor from it again and the dialog would never go away.
    fireEvent.keyDown(editor, { key: 'Escape' })
    await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  },
)

it('keeps what a colleague has changed in a campaign while its editor was open', async () => {
  const id = 'c'.repeat(24)
  const stored = { id, title: 'Launch week', name: 'Launch week', userId: 'me', form_title: 'Join us' }
  // The list answers with a copy made at the time of the request, whereas the read by id hands out
  // `stored` itself. A later change to `stored` is therefore seen by a fresh read of the campaign
  // but not by the list that was loaded before.
  const api = fakeApi({
    'GET /entities/event': () => [{ ...stored }],
    [`GET /entities/event/${id}`]: () => stored,
    '*': () => [],
  })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[`/Dashboard?tab=event-landing&edit=${id}`]}>
        <EventCampaignsSection />
      </MemoryRouter>
    </WithQueries>,
  )
  const [name] = await screen.findAllByDisplayValue('Launch week')
  // Stands for the colleague's save: the editor is already open with 'Join us'.
  stored.form_title = 'Save your seat'
  fireEvent.change(name!, { target: { value: 'Launch month' } })
  fireEvent.click(screen.getByRole('button', { name: 'Save Changes' }))
  const saved = await vi.waitUntil(() => api.find(({ method }) => method === 'PUT'))
  // The user touched the name alone, so the body must carry the new name and, for the title of the
  // form, the newer stored value instead of the one that the editor was opened with.
  expect(saved.body).toMatchObject({ name: 'Launch month', form_title: 'Save your seat' })
})

it('keeps what a colleague has saved when both save the first attribution settings of a campaign', async () => {
  const stored = { id: 'a'.repeat(24), event_id: 'e1', enabled: true, attribution_model: 'last_touch' }
  const api = fakeApi({ 'GET /entities/event-attribution-settings': () => [stored], '*': () => stored })
  // `settings` is null, as if none had been saved when the form was opened, while the server
  // already has a record.
  render(<AttributionSettingsForm eventId="e1" settings={null} onSaved={async () => undefined} />)
  fireEvent.click(screen.getByRole('switch'))
  fireEvent.click(screen.getByRole('button', { name: /Two Tier/ }))
  fireEvent.click(screen.getByRole('button', { name: 'Save Settings' }))
  // Takes the first request that is not a read, whichever method the form saves with.
  const saved = await vi.waitUntil(() => api.find(({ method }) => method !== 'GET'))
  // 'two_tier' is the user's choice. Missing settings are read as 'first_touch', so 'last_touch'
  // can only have come from the stored record.
  expect(saved.body).toMatchObject({ tier_structure: 'two_tier', attribution_model: 'last_touch' })
})

it('words a state that the editor does not offer, so that it can be translated', async () => {
  fakeApi({
    'GET /entities/event': () => [{ id: '1', title: 'Launch week', userId: 'me', status: 'published' }],
    '*': () => [],
  })
  render(
    <WithQueries>
      <MemoryRouter>
        <EventCampaignsSection />
      </MemoryRouter>
    </WithQueries>,
  )
  expect(await screen.findByText('Published')).not.toBeNull()
})

// The cases are no session, a session without a status, which counts as open, and a cancelled one.
// The page itself is published in each of them, so the session alone decides the words.
it.each([
  ['', /nobody can register until you link a session/],
  ['m1', /Share the event landing page link/],
  ['m2', /its session has been cancelled/],
])('a published page is to be shared once it has a session: "%s"', async (linked_meeting_id, words) => {
  const sessions = [{ id: 'm1' }, { id: 'm2', status: 'cancelled' }]
  fakeApi({ 'GET /entities/scheduled-meeting': () => sessions, '*': () => [] })
  // The cast lets the fixture name just the fields that matter here.
  const event = { id: '1', title: 'Launch week', status: 'published', linked_meeting_id } as Campaign
  const acts = { onClose: vi.fn(), onCreateAnother: vi.fn(), onShare: vi.fn(), onEdit: vi.fn() }
  render(<CampaignCreatedStep event={event} {...acts} />, { wrapper: WithQueries })
  expect(await screen.findByText(words)).not.toBeNull()
})

// The same session 'm1' is linked each time and just its status changes, so each state has to
// bring its own warning.
it.each([
  ['draft', /until the linked session is published, too/],
  ['cancelled', /the linked session has been cancelled/],
  ['completed', /the linked session is over/],
])('says before it is published that nobody can register for a session that is %s', (status, words) => {
  const values = campaignToFormState({ id: '1', linked_meeting_id: 'm1' } as Campaign)
  const sessions = [{ id: 'm1', title: 'Porcelain', status }]
  render(<ReviewStep values={values} set={vi.fn()} errorOf={() => ''} sessions={sessions} />)
  expect(screen.getByText(words)).not.toBeNull()
})

// The session is on April 6. A page that names the same time gets no warning, and one that names
// May 4, four weeks later, gets one. The same difference is accepted for a recurring session and
// for one that moves with the page.
it.each([
  ['2037-04-06T13:00:00.000Z', {}, 0],
  ['2037-05-04T13:00:00.000Z', {}, 1],
  ['2037-05-04T13:00:00.000Z', { recurringEvent: true }, 0],
  ['2037-05-04T13:00:00.000Z', { movesWithPage: true }, 0],
])(
  'says that people register for another time than the page names: %s %o',
  (date_time_start, rule, count) => {
    const values = campaignToFormState({ id: '1', linked_meeting_id: 'm1', date_time_start } as Campaign)
    const sessions = [{ id: 'm1', title: 'Porcelain', scheduled_start: '2037-04-06T13:00:00.000Z', ...rule }]
    const step = { values, set: vi.fn(), errorOf: () => '', sessions }
    // Both steps are rendered together and each has to give the warning, hence `count * 2` below:
    // one expected warning means two matches, and none means zero.
    render([<EventStep key="event" {...step} />, <ReviewStep key="review" {...step} />])
    expect(screen.queryAllByText(/has another time: April 6, 2037/)).toHaveLength(count * 2)
  },
)

// The requirement counts as a boolean on the session or as the string 'true' in its webinar
// settings. Without either, an open session brings the warning; a completed one does not, even
// though it lacks the setting, too.
it.each([
  [{ require_registration: true }, 0],
  [{ webinar_settings: { require_registration: 'true' } }, 0],
  [{}, 1],
  [{ status: 'completed' }, 0],
])('says that a page collects no sign-ups for an open session: %o', (session, count) => {
  const values = campaignToFormState({ id: '1', linked_meeting_id: 'm1' } as Campaign)
  const sessions = [{ id: 'm1', title: 'Kiln opening', ...session }]
  render(<ReviewStep values={values} set={vi.fn()} errorOf={() => ''} sessions={sessions} />)
  expect(screen.queryAllByText(/takes no registrations/)).toHaveLength(count)
})

// The session is over in all three cases. The notice is expected for the evergreen format alone,
// and a session with a `replay_share_token` does without it.
it.each([
  ['live', {}, 0],
  ['evergreen', {}, 1],
  ['evergreen', { replay_share_token: 'open' }, 0],
])('says of a campaign that is %s whom its replay is for: %o', (format, session, count) => {
  const values = campaignToFormState({ id: '1', linked_meeting_id: 'm1', format } as Campaign)
  const sessions = [{ id: 'm1', title: 'Kiln opening', status: 'completed', ...session }]
  render(<ReviewStep values={values} set={vi.fn()} errorOf={() => ''} sessions={sessions} />)
  expect(screen.queryAllByText(/new visitors can watch only once/)).toHaveLength(count)
})
