/*
 * Renders the rooms page and its dialogs for a made-up viewer, and checks what they offer and
 * which changes reach the callbacks. Creating and saving end in functions that the tests pass in,
 * while requests of the room editor go to a faked API that answers 404 to whatever a test doesn't
 * name. The id `me` stands in the session mock, in `viewer` and as the owner of the viewer's own
 * rooms, and has to stay the same in all three. The page is drawn inside a router, and inside
 * `WithQueries` where an editor or the create dialog opens.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { ReadOnlyScope } from '@/components/read-only/ReadOnlyScope'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { DeleteRoomDialog } from './my-rooms/RoomDialogs'
import { RoomsPage } from './RoomsPage'
import { canEditSharedRoom, canToggleRoom, getRoomAccessLabel } from './shared-rooms/roomSharing'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'me' } }) }))
afterEach(cleanup)

const viewer = { user: { id: 'me' }, member: null, isOwner: false }
/**
 * The owner is somebody else, so what the viewer may do hangs on the role. The role is also the
 * id, so rooms in one list need different roles.
 */
const sharedAs = (role: string) => ({ id: role, name: 'Theirs', ownerId: 'other', roomAccess: { role } })

test.each([
  ['admin', 'Admin', true, true],
  ['co_host', 'Co-host', true, false],
  ['moderator', 'Co-host', false, false],
  ['invited', 'Invite pending', false, false],
])('a room shared as %s reads "%s"; may be switched: %s, edited: %s', (role, ...expected) => {
  // In the order of the expected values: label, may be switched, may be edited. A moderator has
  // the same label as a co-host but may not switch the room, so the label can't stand in for the
  // right.
  const judges = [getRoomAccessLabel, canToggleRoom, canEditSharedRoom]
  expect(judges.map((judge) => judge(sharedAs(role), viewer))).toEqual(expected)
})

test.each([
  ['my-rooms', 'Mine'],
  ['other-rooms', 'Invite pending'],
] as const)('read-only, %s offers nothing, whatever it is handed', (view, shown) => {
  // Creating, updating and deleting are handed over although the page is read-only, so it is up to
  // the page to hold them back.
  const act = async () => {}
  render(
    <MemoryRouter>
      <ReadOnlyScope>
        <RoomsPage
          view={view}
          viewer={viewer}
          rooms={[{ id: '1', name: 'Mine', ownerId: 'me' }, sharedAs('admin'), sharedAs('invited')]}
          operations={{ onCreateRoom: act, onUpdateRoom: act, onDeleteRoom: act }}
        />
      </ReadOnlyScope>
    </MemoryRouter>,
  )
  // Proves first that the list was drawn, since an empty page would have no enabled buttons
  // either.
  screen.getByText(shown)
  // Compares markup instead of a count, so a failure prints the buttons that were still enabled.
  expect([...document.querySelectorAll('button:not(:disabled)')].map((one) => one.outerHTML)).toEqual([])
})

test.each([true, false])(
  'a clinic’s room that is closed to a colleague (%s) offers no start',
  (isClosedToViewer) => {
    // Only `isClosedToViewer` differs between the two runs. The start button is there in both, and
    // the explanation has to appear exactly when it is disabled.
    const room = { ...sharedAs('moderator'), kind: 'visit', isClosedToViewer }
    render(
      <MemoryRouter>
        <RoomsPage view="other-rooms" viewer={viewer} rooms={[room]} />
      </MemoryRouter>,
    )
    expect(screen.getByRole('button', { name: 'Start' })).toHaveProperty('disabled', isClosedToViewer)
    expect(screen.queryByText(/^Only the clinic’s owner/) !== null).toBe(isClosedToViewer)
  },
)

test('a room’s brand kit is marked with its primary color', () => {
  render(
    <MemoryRouter>
      <RoomsPage
        view="my-rooms"
        viewer={viewer}
        rooms={[{ id: '1', name: 'Lab', ownerId: 'me', default_brand_kit_id: 'kit' }]}
        brandKits={[{ id: 'kit', name: 'Lumen', colors: { primary: '#e11d48' } }]}
      />
    </MemoryRouter>,
  )
  expect(screen.getByTitle('Lumen').querySelector('span')?.style.backgroundColor).toBe('#e11d48')
})

test('what a colleague changes while the editor is open stays, unless the same field was edited', async () => {
  fakeApi({ '*': () => refusal(404) })
  const [reload, save] = [vi.fn<() => void>(), vi.fn<(id: string, changes: AnyRecord) => Promise<void>>()]
  // Builds the same page around a changed room, so that `rerender` gives new data to an editor
  // that stays open.
  const page = (room: AnyRecord) => (
    <WithQueries>
      <MemoryRouter>
        <RoomsPage
          view="my-rooms"
          viewer={viewer}
          rooms={[{ id: '1', name: 'Lab', slug: 'lab', ownerId: 'me', ...room }]}
          onRetryRooms={reload}
          operations={{ onUpdateRoom: save }}
        />
      </MemoryRouter>
    </WithQueries>
  )
  const { rerender } = render(page({ description: 'Old' }))
  fireEvent.click(screen.getByRole('button', { name: 'Edit Lab' }))
  fireEvent.change(await screen.findByLabelText('Description'), { target: { value: 'Mine' } })
  // Opening the editor asks once for fresh rooms.
  expect(reload).toHaveBeenCalledOnce()
  // Plays the answer to that reload: a colleague has changed the description, the brand kit and
  // the exit address in the meantime.
  rerender(
    page({ description: 'Theirs', default_brand_kit_id: 'kit', settings: { exit_url: 'https://a.example' } }),
  )
  fireEvent.click(screen.getByRole('button', { name: 'Save changes' }))
  await waitFor(() => expect(save).toHaveBeenCalledOnce())
  // Only the field edited here is sent. Old values for the brand kit or the exit address would
  // undo the colleague's work, so both are absent; the description was changed on both sides, and
  // the one typed here wins.
  expect(save.mock.calls[0]).toEqual(['1', { description: 'Mine', settings: {} }])
})

test.each([
  ['live', true],
  ['active', false],
])(
  'before a room is deleted that is %s, its host reads whether a session ends',
  (currentStatus, isWarned) => {
    render(
      <DeleteRoomDialog room={{ id: '1', name: 'Lab', currentStatus }} operations={{}} onClose={() => {}} />,
    )
    // `queryByText` gives `null` where `getByText` would throw, so one line can check both cases.
    expect(screen.queryByText(/ends it for everybody/) !== null).toBe(isWarned)
  },
)

test('a new room begins with the default preset of its workspace', async () => {
  const create = vi.fn<(room: AnyRecord) => Promise<void>>()
  render(
    <WithQueries>
      <MemoryRouter>
        <RoomsPage
          view="my-rooms"
          viewer={viewer}
          rooms={[]}
          templates={[
            { id: 'demo', name: 'Demo' },
            { id: 'team', name: 'Team meeting', is_default: true },
          ]}
          operations={{ onCreateRoom: create }}
        />
      </MemoryRouter>
    </WithQueries>,
  )
  // Several buttons may bear this name, and the first will do. `getAllByRole` throws when it finds
  // none, so `document.body` merely satisfies the type of the index access.
  fireEvent.click(screen.getAllByRole('button', { name: 'Create Room' })[0] ?? document.body)
  fireEvent.change(await screen.findByLabelText('Room name'), { target: { value: 'Lab' } })
  // The button that confirms has the same name as those that open the dialog, hence the search
  // within it.
  fireEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Create Room' }))
  await waitFor(() => expect(create).toHaveBeenCalledOnce())
  // The default preset stands second in the list, so the mark has to decide and not the position.
  expect(create.mock.calls[0]?.[0]).toMatchObject({ default_template_id: 'team' })
})

test('a shared room that may no longer be changed is not reported as saved', async () => {
  fakeApi({ '*': () => refusal(404) })
  // Leaving `onUpdateRoom` out of `rights` is how a test takes away the right to save.
  const page = (rights: object) => (
    <WithQueries>
      <MemoryRouter>
        <RoomsPage
          view="other-rooms"
          viewer={viewer}
          rooms={[sharedAs('admin')]}
          operations={{ onGetRoomEditPlan: async () => ({}), ...rights }}
        />
      </MemoryRouter>
    </WithQueries>
  )
  const { rerender } = render(page({ onUpdateRoom: async () => {} }))
  fireEvent.click(screen.getByRole('button', { name: 'Edit Room' }))
  const save = await screen.findByRole('button', { name: 'Save changes' })
  // The right goes away between opening the editor and saving. The button was found before that,
  // and the click goes to the same element.
  rerender(page({}))
  fireEvent.click(save)
  await screen.findByText('This room cannot be updated. Refresh and try again.')
})

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

/**
 * Draws a room of the viewer's own with these settings, opens its editor and returns the mocked
 * save, whose calls hold the changes. The fields may appear later, so callers begin with a
 * `findBy` query.
 */
function openEditorOf(settings: AnyRecord) {
  const save = vi.fn<(id: string, changes: AnyRecord) => Promise<void>>(async () => {})
  render(
    <WithQueries>
      <MemoryRouter>
        <RoomsPage
          view="my-rooms"
          viewer={viewer}
          rooms={[{ id: '1', name: 'Lab', slug: 'lab', ownerId: 'me', settings }]}
          operations={{ onUpdateRoom: save }}
        />
      </MemoryRouter>
    </WithQueries>,
  )
  press('Edit Lab')
  return save
}

test('a room offers one of its pictures, or one that was just made for it', async () => {
  const made = { id: 'u2', name: 'Reef', url: '/files/reef.png' }
  // The library holds only "Loft". The room's present picture isn't in it, and "Reef" comes from
  // the request that makes a new one.
  fakeApi({
    'GET /virtual-backgrounds/room/1': () => [{ id: 'u1', name: 'Loft', url: '/files/loft.png' }],
    'POST /openai/generate-background': () => ({ background: made }),
    '*': () => refusal(404),
  })
  const save = openEditorOf({
    custom_background_enabled: true,
    meeting_background_type: 'image',
    meeting_background_image: '/files/old.png',
  })
  // What the room offers today is marked, though its library does not hold it.
  await screen.findByRole('button', { name: 'Room background', pressed: true })
  fireEvent.click(await screen.findByRole('button', { name: 'Loft' }))
  // `getByRole` throws when nothing matches, so this line is itself a check that the choice was
  // marked.
  screen.getByRole('button', { name: 'Loft', pressed: true })
  press('Create with AI')
  press('Create background')
  await screen.findByRole('button', { name: 'Reef', pressed: true })
  press('Save changes')
  await waitFor(() => expect(save).toHaveBeenCalledOnce())
  // Type and switch are as they were, so the picture alone is sent. Choosing "Loft" on the way
  // leaves no trace.
  expect(save.mock.lastCall?.[1].settings).toEqual({ meeting_background_image: '/files/reef.png' })
})

test('a background that is switched on begins as a color, and "None" switches it off', async () => {
  fakeApi({ '*': () => refusal(404) })
  openEditorOf({ meeting_background_type: '' })
  const isOn = await screen.findByRole('switch', { name: 'Room background' })
  fireEvent.click(isOn)
  // Switching on marks a color at once, before the host has chosen anything.
  screen.getByRole('button', { name: 'Midnight backdrop', pressed: true })
  press('Forest backdrop')
  // The color field follows the chosen backdrop.
  expect(screen.getByLabelText<HTMLInputElement>('Room color').value).toBe('#147d64')
  press('None')
  // `isOn` is the switch found at the start, so "None" has to change that same element.
  expect(isOn.getAttribute('aria-checked')).toBe('false')
})
