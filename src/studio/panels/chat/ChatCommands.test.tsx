/*
 * Drives the listener as the chat does, by events on the window, and looks at what the host's page
 * does in answer. The room is live streaming in these tests, because commands are ignored while
 * the session is off air.
 */
import { render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { CHAT_MESSAGE_EVENT } from '@/audience/chat/commands/chatCommands'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import ChatCommands from './ChatCommands'

/**
 * Returns the studio behind the rendered page, so a test can read and change the state that the
 * commands act on.
 */
function openPage(room: Parameters<typeof createTestStudio>[0]) {
  const { studio } = createTestStudio({ as: 'host', ...room })
  render(
    <StudioContext value={studio}>
      <ChatCommands />
    </StudioContext>,
  )
  return studio
}

const write = (text: string) =>
  window.dispatchEvent(new CustomEvent(CHAT_MESSAGE_EVENT, { detail: { message: { text } } }))

it.each([true, false])('throws effects only while guests may react (%s)', (allowGuestReactions) => {
  const emitEffect = vi.fn<() => void>()
  // The other host controls keep their values from the disconnected state; only the guests' right
  // to react varies.
  const hostControls = { ...DISCONNECTED.get().hostControls, allowGuestReactions }
  openPage({ room: { isLiveStreaming: true, emitEffect, hostControls } })
  write('!confetti please')
  expect(emitEffect).toHaveBeenCalledTimes(allowGuestReactions ? 1 : 0)
})

it('opens the questions, but never in place of the panel that the host is using', () => {
  const { panels } = openPage({ room: { isLiveStreaming: true } })
  write('!qa')
  expect(panels.get()).toMatchObject({ isPanelOpen: true, tab: 'qa' })
  // The panel is now open on another tab, so the second command must leave that tab alone.
  panels.openPanel('participants')
  write('!qa')
  expect(panels.get().tab).toBe('participants')
})
