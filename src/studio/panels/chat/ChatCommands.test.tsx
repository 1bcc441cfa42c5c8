import { render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { CHAT_MESSAGE_EVENT } from '@/audience/chat/commands/chatCommands'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import ChatCommands from './ChatCommands'

it.each([true, false])('throws the effects of chat commands while guests may react (%s)', (isAllowed) => {
  const emitEffect = vi.fn<() => void>()
  const { studio, room } = createTestStudio({ as: 'host', room: { isLiveStreaming: true, emitEffect } })
  room.patch({ hostControls: { ...room.get().hostControls, allowGuestReactions: isAllowed } })
  render(
    <StudioContext value={studio}>
      <ChatCommands />
    </StudioContext>,
  )
  window.dispatchEvent(
    new CustomEvent(CHAT_MESSAGE_EVENT, { detail: { message: { text: '!confetti please' } } }),
  )
  expect(emitEffect).toHaveBeenCalledTimes(isAllowed ? 1 : 0)
})
