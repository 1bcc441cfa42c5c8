/*
 * Checks when code that isn't needed at once gets loaded: after the join, earlier if the room or a
 * person needs it, at a press, or ahead of a press. Small inline components take the place of the
 * imported ones, so what is on the screen shows whether a load has happened. Patching `joined` in
 * the test studio plays the join.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { openedByPress, type OpenedByPress } from '../controls/openedByPress'
import { useDevices } from '../media/devices/devicesOf'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { afterJoining } from './afterJoining'
import { fetchAhead, loadAhead } from './loadAhead'
import { hasElements } from './wanted'

it('loads a part once the page has joined and rests, or at once when the room holds something for it', async () => {
  const { studio, room, media } = createTestStudio({ media: { joined: false } })
  const Before = () => <p>Before</p>
  const Chat = afterJoining(async () => ({ default: () => <p>Chat</p> }), { Before })
  // The only difference from `Chat` is `unless`, so the next patch of the room may load this one
  // alone.
  const Elements = afterJoining(async () => ({ default: () => <p>Elements</p> }), { unless: hasElements })
  render(
    <StudioContext value={studio}>
      <Chat />
      <Elements />
    </StudioContext>,
  )
  act(() => room.patch({ activeElements: [{}] as unknown as MeetingStateValue['activeElements'] }))
  await screen.findByText('Elements')
  expect(screen.queryByText('Chat')).toBeNull()
  screen.getByText('Before')

  act(() => media.patch({ joined: true }))
  await screen.findByText('Chat')
  expect(screen.queryByText('Before')).toBeNull()
})

it('does not let somebody wait for the join who opens the list of devices before it', async () => {
  const { studio } = createTestStudio({ media: { joined: false } })
  // There is no `unless` here and `joined` stays false, so the part can only become due because
  // `Menu` uses the devices.
  const Choices = afterJoining(async () => ({ default: () => <p>Choices</p> }))
  const Menu = () => <p>{useDevices().picker ? 'Cameras' : 'Nothing yet'}</p>
  render(
    <StudioContext value={studio}>
      <Choices />
      <Menu />
    </StudioContext>,
  )
  await screen.findByText('Choices')
})

it('opens a menu by the first press, with the first entry focused for keyboards, also after a failed load', async () => {
  // Keeps the failed load, which is part of this test, out of the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const Menu = ({ trigger, contentRef }: OpenedByPress) => (
    <>
      {trigger}
      <div role="menu" ref={contentRef}>
        <button role="menuitem">Grid</button>
      </div>
    </>
  )
  const load = vi.fn<() => Promise<{ default: typeof Menu }>>(async () => ({ default: Menu }))
  // Only the first load fails; the second press gets the menu.
  load.mockRejectedValueOnce(new Error('Failed to fetch dynamically imported module'))
  const Layout = openedByPress('menu', load)
  render(<Layout renderTrigger={(props) => <button {...props}>Layout</button>} />)
  const user = userEvent.setup()
  await user.click(screen.getByText('Layout'))
  // The button must report itself closed again after the failure, or it would claim a menu that
  // isn't there.
  await vi.waitFor(() => expect(screen.getByText('Layout').getAttribute('aria-expanded')).toBe('false'))
  expect(screen.queryByRole('menu')).toBeNull()

  // Opened by keyboard this time, since the focus on the first entry is meant for that.
  screen.getByText('Layout').focus()
  await user.keyboard('{Enter}')
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByText('Grid')))
})

it('fetches ahead once the page has joined, and again what failed', async () => {
  // The retry waits 30 seconds, which the test skips with fake timers.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { studio, media } = createTestStudio({ media: { joined: false } })
  const mounted = new AbortController()
  const menu = vi.fn(async () => {})
  menu.mockRejectedValueOnce(new Error('offline'))
  const panel = vi.fn(async () => {})
  // `loadAhead` only collects. Nothing is fetched until `fetchAhead` sees the page settled.
  for (const preload of [menu, panel]) loadAhead(preload)
  fetchAhead(studio, mounted.signal)
  expect(menu).not.toHaveBeenCalled()
  media.patch({ joined: true })
  await vi.advanceTimersByTimeAsync(60_000)
  // `menu` fails in the first round and is fetched again after 30 seconds, which makes 2 calls.
  // `panel` succeeded and isn't repeated, so it has 1.
  expect([menu, panel].map(({ mock }) => mock.calls.length)).toEqual([2, 1])
  mounted.abort()
})
