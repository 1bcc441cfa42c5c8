/*
 * Runs the background hook and its picker against a fake API. The hook tests follow a choice from
 * selection through local storage into later mounts, and an account's upload through the library
 * query, including slow answers and invalidation. The other tests check what a room's settings
 * offer and how large an upload may be. Several tests share room `a` and user `ada`, so what one
 * leaves in storage must be gone before the next.
 */
import { useQueryClient } from '@tanstack/react-query'
import { act, cleanup, render, renderHook, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { getRoomOfferedBackground } from './backgroundRecords'
import { BACKGROUND_SWATCHES } from './catalog'
import { RoomBackgroundPicker } from './RoomBackgroundPicker'
import { useRoomBackground, type RoomBackgroundOptions } from './useRoomBackground'

afterEach(() => {
  // A remembered choice takes precedence over the account's background, so a leftover would change
  // what later tests see. Real timers return because the invalidation test really waits 20 ms.
  cleanup()
  localStorage.clear()
  vi.useRealTimers()
})

const [midnight] = BACKGROUND_SWATCHES
/**
 * `known` answers with a boolean at once, so the hook never has to call `check`, which it does
 * only for null.
 */
const cameraThat = (isAble: boolean) => ({
  known: () => isAble,
  check: async () => isAble,
  isGraphicsMissing: () => false,
})
const open = (options: RoomBackgroundOptions) =>
  renderHook(() => useRoomBackground(options), { wrapper: WithQueries }).result

test('a choice is remembered for one person in one room', () => {
  fakeApi({})
  const first = open({ roomId: 'a' })
  act(() => first.current.select(midnight))
  // The storage key joins user and room: `guest:a` finds the choice, while `guest:b` and `ada:a`
  // have none of their own.
  const later = [{ roomId: 'a' }, { roomId: 'b' }, { roomId: 'a', currentUser: { id: 'ada' } }]
  expect(later.map((options) => open(options).current.choice)).toEqual([midnight, null, null])
  // Midnight is still remembered here, but a camera that can't draw it turns the choice into null
  // plus a notice.
  expect(open({ roomId: 'a', camera: cameraThat(false) }).current).toMatchObject({
    choice: null,
    notice: expect.stringContaining('everyone sees your room'),
  })
})

test('a saved upload holds the camera back, hides the room while the library fails, and returns with a late answer', async () => {
  vi.useFakeTimers()
  // The answer takes 6000 ms and the library waits 5000. At 5100 ms the fallback color is on; the
  // late answer then replaces the failure in the cache.
  fakeApi({ '*': () => wait(6000).then(() => [{ _id: 'u1', url: '/files/u1.png' }]) })
  const currentUser = { id: 'ada', studioSettings: { virtualBackground: { id: 'u1' } } }
  const background = open({ roomId: 'a', currentUser, camera: cameraThat(true) })
  expect(background.current.ready).toBe(false)
  await act(() => vi.advanceTimersByTimeAsync(5100))
  expect(background.current).toMatchObject({ ready: true, choice: { color: '#334155' } })
  await act(() => vi.advanceTimersByTimeAsync(1000))
  await vi.waitFor(() =>
    expect(background.current).toMatchObject({ choice: { url: '/files/u1.png' }, error: '' }),
  )
})

test('a running camera is not hidden when all queries are read again', async () => {
  // Only the first request is answered. A second would stay open, set the library back to loading
  // and make `ready` false.
  const sent = fakeApi({ '*': () => (sent.length === 1 ? [] : new Promise(() => {})) })
  const currentUser = { id: 'ada', studioSettings: { virtualBackground: { id: 'of-another-room' } } }
  const page = renderHook(
    () => ({
      cache: useQueryClient(),
      background: useRoomBackground({ roomId: 'a', currentUser, camera: cameraThat(true) }),
    }),
    { wrapper: WithQueries },
  ).result
  await vi.waitFor(() => expect(page.current.background.ready).toBe(true))
  act(() => void page.current.cache.invalidateQueries())
  // Leaves time for an unwanted refetch to begin; without it the last check could pass too early.
  await act(() => wait(20))
  expect(page.current.background.ready).toBe(true)
})

// The cases in turn: an image without the enabling flag offers nothing, a solid type without a
// color takes the first swatch, and a built-in address gets its catalog name instead of "Room
// background".
test.each([
  [{ meetingBackgroundImage: '/a.png' }, undefined],
  [{ customBackgroundEnabled: true, meetingBackgroundType: 'solid' }, 'Room color'],
  [
    { settings: { custom_background_enabled: true, meeting_background_image: '/backgrounds/nature4.webp' } },
    'Misty hills',
  ],
])('the room %j offers %s', (room, name) => expect(getRoomOfferedBackground(room)?.name).toBe(name))

test('an upload of 5 MB is chosen at once; one byte more is not sent', async () => {
  const sent = fakeApi({
    'POST /virtual-backgrounds/upload': () => ({ data: { id: 'u2', name: 'Loft', url: '/files/u2.png' } }),
  })
  const Picker = () => (
    <RoomBackgroundPicker
      background={useRoomBackground({ roomId: 'a', currentUser: { id: 'ada' } })}
      canUpload
    />
  )
  const chooser = render(<Picker />, { wrapper: WithQueries }).container.querySelector(
    'input',
  ) as HTMLInputElement
  const upload = (size: number) =>
    userEvent.upload(chooser, new File([new Uint8Array(size)], 'loft.png', { type: 'image/png' }))
  // This is 5,242,881 bytes, one above the limit; the next upload has exactly 5,242,880 and must
  // pass.
  await upload(5 * 2 ** 20 + 1)
  await screen.findByText('Choose a JPG, PNG, WebP or GIF under 5 MB.')
  await upload(5 * 2 ** 20)
  await screen.findByRole('button', { name: 'Loft', pressed: true })
  expect(sent.filter(({ method }) => method === 'POST')).toHaveLength(1)
})
