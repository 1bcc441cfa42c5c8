/*
 * Checks that notices about one's own sending permission share an id, and that text or duration of
 * an earlier notice does not linger in a later one. A fake socket hands over its listener, and a
 * spy stands behind the toasts.
 */
import { expect, it, vi } from 'vitest'
import { showToastsWith } from '@/lib/toasts/toastStore'
import type { RoomCore } from '../RoomCore'
import { followSendingPermission } from './followSendingPermission'
import { greetPresenter } from './greetings'

it('tells somebody where they stand in one notice, in which nothing stays of the one before', async () => {
  const shown = vi.fn()
  showToastsWith({ success: shown, error: shown } as never)
  let hear: (news: { agoraUid: string; status: string }) => void = () => {}
  const socket = {
    on: (event: string, listener: typeof hear) => {
      if (event === 'meeting-state:sending-permission') hear = listener
    },
  }
  const room = { socket, self: { agoraUid: '7' }, handlers: {}, isOwn: () => true } as unknown as RoomCore
  followSendingPermission(room)
  const says = async (act: () => void) => {
    act()
    // Lets queued microtasks run before the last call is read.
    await Promise.resolve()
    const [, { id, description, duration }] = shown.mock.lastCall ?? []
    return [id, description, duration]
  }
  const becomes = (status: string) => says(() => hear({ agoraUid: '7', status }))

  const id = 'sending-permission:7'
  const hint = 'Tap the microphone to unmute when you are ready.'
  // handlers is empty, so no microphone counts as live and the hint is shown. The greeting passes
  // no duration of its own; the 4000 is filled in behind toast.
  expect(await says(() => greetPresenter(room, false))).toEqual([id, hint, 4_000])
  expect(await becomes('blocked')).toEqual([id, undefined, 8_000])
  expect(await becomes('release_failed')).toEqual([id, undefined, Infinity])
  expect(await becomes('allowed')).toEqual([id, undefined, 4_000])
})
