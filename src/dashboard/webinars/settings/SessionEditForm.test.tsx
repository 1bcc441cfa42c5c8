/*
 * Renders the edit form with fake requests and save callbacks, then checks what a user would see
 * and what reaches onSave. The first and fourth tests follow a save through failure, success and
 * merging with a newer record. The others vary one or two session fields and look for a notice,
 * field or action that should appear or stay away.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { SessionEditForm } from './SessionEditForm'

// Takes the rendered form out of the page after each test, as otherwise the queries on screen
// would also find the fields of earlier ones.
afterEach(cleanup)

const session = {
  id: 'w',
  title: 'Tour',
  session_type: 'webinar',
  timezone: 'UTC',
  scheduled_start: '2037-03-02T10:00:00Z',
}
/**
 * Throws when no button, or more than one, has this exact name, so a press also asserts that the
 * button is there.
 */
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

it('keeps edits through a refresh and a failed save, and lets nobody leave before they are saved', async () => {
  // The first save is rejected and the later ones succeed, so the same edit can be sent twice.
  const onSave = vi
    .fn<() => Promise<void>>()
    .mockRejectedValueOnce(new Error('The room is gone.'))
    .mockResolvedValue()
  const onEditAdvanced = vi.fn<() => void>()
  const formOf = (shown: typeof session) => (
    <WithQueries>
      <SessionEditForm session={shown} onSave={onSave} onEditAdvanced={onEditAdvanced} />
    </WithQueries>
  )
  const { rerender } = render(formOf(session))
  fireEvent.change(screen.getByLabelText('Title'), { target: { value: 'Grand tour' } })
  // The copy has the same id but is a new object, as after a refetch. The form is keyed by id, so
  // it stays mounted and keeps the typed title.
  rerender(formOf({ ...session }))
  press('Open the full editor')
  expect(screen.getByRole('alert').textContent).toBe('Save your changes before continuing.')

  press('Save Changes')
  // The rejection's own message is shown. The draft still counts as changed, which leaves the save
  // button usable for the second try.
  await screen.findByText('The room is gone.')
  press('Save Changes')
  await screen.findByText('All changes are saved.')
  expect(onSave).toHaveBeenLastCalledWith('w', expect.objectContaining({ title: 'Grand tour' }))
  // The same button that was refused before now calls the callback, because the successful save
  // has cleared the unsaved state.
  press('Open the full editor')
  expect(onEditAdvanced).toHaveBeenCalledOnce()
})

it.each([
  ['auto', true],
  ['manual', false],
])(
  'tells the host of people who still wait for approval when that is %s: %s',
  async (approval_mode, isTold) => {
    // The fake answers every request with two waiting people and records what was sent. With
    // manual approval the notice isn't mounted, so its counts are never requested and the list
    // stays empty.
    const sent = fakeApi({ '*': () => ({ registration: { need_approval: 2, version: 1 } }) })
    render(
      <WithQueries>
        <SessionEditForm
          session={{ ...session, approval_mode, require_registration: true }}
          onSave={async () => undefined}
        />
      </WithQueries>,
    )
    if (isTold) await screen.findByText(/^2 people registered earlier/)
    else expect(sent).toEqual([])
  },
)

it('shows the seat limit of an open webinar: its audience is turned away by it', () => {
  // The seat fields stand outside the part that depends on registration, while the approval switch
  // must be gone.
  const open = { ...session, require_registration: false, capacity_limit: 30 }
  render(<SessionEditForm session={open} onSave={async () => undefined} />, { wrapper: WithQueries })
  expect(screen.getByLabelText('Seat limit')).toHaveProperty('value', '30')
  expect(screen.queryByText('Approve each registration')).toBeNull()
})

it('saves only what was edited, so that a colleague’s changes stay', async () => {
  const id = 'a'.repeat(24)
  // The server's copy differs from the rendered one in title and description, like a record that a
  // colleague changed while the form was open.
  fakeApi({
    [`GET /entities/scheduled-meeting/${id}`]: () => ({
      ...session,
      id,
      title: 'Theirs',
      description: 'Old',
    }),
  })
  const onSave = vi.fn<() => Promise<void>>().mockResolvedValue()
  render(
    <WithQueries>
      <SessionEditForm session={{ ...session, id }} onSave={onSave} />
    </WithQueries>,
  )
  fireEvent.change(screen.getByLabelText('Description'), { target: { value: 'Mine' } })
  press('Save Changes')
  await screen.findByText('All changes are saved.')
  // The title was "Tour" when the form opened and wasn't touched, so "Theirs" is kept. The
  // description was edited, so "Mine" wins over "Old".
  expect(onSave).toHaveBeenCalledWith(id, expect.objectContaining({ title: 'Theirs', description: 'Mine' }))
  // The merged title also shows up in the form, not just in the payload.
  expect(screen.getByLabelText('Title')).toHaveProperty('value', 'Theirs')
})

it.each([
  ['scheduled', true],
  ['cancelled', false],
])('offers to cancel one date of a series that is %s: %s', (status, isOffered) => {
  // Both rows share the same weekly series and differ in status alone. The session type "meeting"
  // leads to the meeting form instead of the webinar sections.
  const series = { recurringEvent: true, frequency: 'weekly', endDate: '2037-06-01', status }
  render(
    <WithQueries>
      <SessionEditForm session={{ ...session, ...series, session_type: 'meeting' }} onSave={vi.fn()} />
    </WithQueries>,
  )
  expect(screen.queryByText('Cancel one occurrence') !== null).toBe(isOffered)
})

it.each([
  [true, 'Record the webinar, and this goes out when the replay is ready.'],
  [false, 'Goes out once you give the recording a public link, up to a week after the event.'],
])('says when the replay email goes out where only registrants may watch: %s', (isForRegistrants, words) => {
  render(
    <WithQueries>
      <SessionEditForm
        session={{ ...session, require_registration_for_replay: isForRegistrants }}
        onSave={vi.fn()}
      />
    </WithQueries>,
  )
  // The section starts closed, so it is opened first. The lookup after it throws if the words are
  // missing, which makes it the assertion.
  press('Emails')
  screen.getByText(words)
})

it.each([
  ['r', 1],
  ['own', 0],
])('says that attendees wait where room "%s" keeps a waiting room of its own', (room_id, times) => {
  // Both rooms have a waiting room, so the notice can depend only on whether the chosen room is
  // the session's own.
  const rooms = ['r', 'own'].map((id) => ({ id, name: id, waitingRoom: true }))
  const held = { ...session, room_id, ownRoomId: 'own' }
  render(<SessionEditForm session={held} rooms={rooms} onSave={async () => undefined} />, {
    wrapper: WithQueries,
  })
  expect(screen.queryAllByText(/^This room has its own waiting room/)).toHaveLength(times)
})
