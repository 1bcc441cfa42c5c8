/*
 * Renders the whole screen as a person meets it, with a fake server and a spy for onJoin, and
 * checks the rules on names, rooms, shared devices and phone codes. The last test calls the rule
 * for the starting microphone directly.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { AuthProvider } from '@/lib/session/AuthProvider'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import './dial-in/PhoneDialInPanel'
import { initialMicOnForEntry } from './entryRules'
import type { PreJoinScreenProps } from './prejoinChoice'
import { PreJoinScreen } from './PreJoinScreen'

vi.mock('@/realtime/media/loadMediaEngine')
afterEach(cleanup)

/**
 * The defaults make a viewer, so no camera preview is built unless a test overrides them.
 */
function show(props: Partial<PreJoinScreenProps>) {
  const onJoin = vi.fn()
  render(
    <WithQueries>
      <AuthProvider>
        <PreJoinScreen sessionType="viewer" isViewerOnly onJoin={onJoin} {...props} />
      </AuthProvider>
    </WithQueries>,
  )
  return onJoin
}

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

// The first press has no room and must not reach onJoin; the second Enter must not join again.
// Each emoji takes two UTF-16 units, so the kept name has 40 characters in 79 units and ends with
// a whole emoji.
test('the press counts once and only with a room; a long name is cut between its emoji', async () => {
  fakeApi({})
  const onJoin = show({ initialName: `A${'🙂'.repeat(49)}`, showRoomIdInput: true })
  await press('Join')
  await userEvent.type(screen.getByLabelText('Room ID'), ' demo {Enter}{Enter}')
  expect(onJoin).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ name: `A${'🙂'.repeat(39)}`, roomId: 'demo' }),
  )
})

test('nobody joins under a name that cannot be seen', async () => {
  fakeApi({})
  // The name is not empty, and trim() removes neither the null character nor the zero-width space,
  // so an ordinary check for blank text would let it through.
  show({ roomName: 'demo', initialName: '\0\u200b ' })
  const join = await screen.findByRole<HTMLButtonElement>('button', { name: 'Join' })
  expect(join.disabled).toBe(true)
  await userEvent.type(screen.getByLabelText('Your name'), 'Gus')
  expect(join.disabled).toBe(false)
})

test('a browser lists nobody who has joined here before in a clinic, where patients share a tablet', async () => {
  fakeApi({})
  const listFor = async (props: Partial<PreJoinScreenProps>) => {
    show({ roomName: 'demo', ...props })
    const { autocomplete } = await screen.findByLabelText<HTMLInputElement>('Your name')
    // Unmounting between renders leaves a single "Your name" field for the next query to find.
    cleanup()
    return autocomplete
  }
  // Either sign of a clinic is enough, the visit's own flag or the room's.
  const inClinic = [await listFor({ isClinicVisit: true }), await listFor({ room: { isOfClinic: true } })]
  expect([...inClinic, await listFor({})]).toEqual(['off', 'off', 'name'])
})

test('a phone code outlives a busy server, and not a refusal', async () => {
  // The answers are used in order, one for each code request: a code, a 429 that leaves it on
  // show, and a 403 that takes it away.
  const answers = [
    { number: '+12025550142', code: '481516' },
    refusal(429, { error: 'Slow down.' }),
    refusal(403, { message: 'The room is locked.' }),
  ]
  fakeApi({
    'GET /phone-dial-in/availability': () => ({ available: true }),
    'POST /phone-dial-in/code': () => answers.shift() ?? {},
  })
  show({ roomName: 'demo', initialName: 'Gus' })
  await press('Join by phone instead')
  await press('Get a fresh phone code')
  await screen.findByText('Slow down.')
  expect(screen.queryByText('481516#')).not.toBeNull()
  await press('Get a fresh phone code')
  await screen.findByText('The room is locked.')
  expect(screen.queryByText('481516#')).toBeNull()
})

test('a guest starts muted until the room is known to allow otherwise', () => {
  // Null stands for a room not yet known and gives the same result as one that mutes on entry; an
  // empty object is a known room without that rule.
  const rooms = [null, { muteParticipantsOnEntry: true }, {}]
  expect(rooms.map((room) => initialMicOnForEntry({ isGuest: true, room }))).toEqual([false, false, true])
})
