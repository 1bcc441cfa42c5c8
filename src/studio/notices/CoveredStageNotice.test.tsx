/*
 * Drives the notice through a sequence of stage contents with the toast and the layout replaced by
 * spies, and counts the toasts. The steps build on each other, since the component compares each
 * offer with the one before.
 */
import { act, render } from '@testing-library/react'
import type { Action } from 'sonner'
import { expect, onTestFinished, test, vi } from 'vitest'
import { shownFrames } from '@/contracts/live/frame/framePlace'
import { toast } from '@/lib/toasts/toast'
import * as layout from '../page/studioLayout'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import CoveredStageNotice from './CoveredStageNotice'

test('a guest who reads the chat on a phone is told of a poll or a contract behind it, once, and led there', () => {
  const info = vi.spyOn(toast, 'info').mockReturnValue(undefined)
  // Any layout but 'desk' counts as a phone, where an open panel covers the stage.
  const kind = vi.spyOn(layout, 'useStudioLayoutKind').mockReturnValue('upright')
  onTestFinished(() => [info, kind].forEach((spy) => spy.mockRestore()))
  const { studio, room } = createTestStudio()
  render(
    <StudioContext value={studio}>
      <CoveredStageNotice />
    </StudioContext>,
  )
  const show = (...types: string[]) =>
    act(() => room.patch({ activeElements: types.map((type) => ({ id: type, type, data: {} })) }))
  show('cta')
  expect(info).not.toHaveBeenCalled()
  act(() => studio.panels.openPanel('chat'))
  // The video is new and the chat now covers the stage, but a video asks for no answer and is
  // filtered out.
  show('cta', 'video')
  expect(info).not.toHaveBeenCalled()
  // The poll is new, so it brings the first toast. Removing the cta afterwards leaves the same
  // single offer, so the count stays at one.
  show('cta', 'poll')
  show('poll')
  expect(info).toHaveBeenCalledOnce()
  // A shown contract frame adds 'contract' to the offer beside the poll, which makes a second
  // toast.
  act(() => shownFrames.set(1))
  onTestFinished(() => shownFrames.set(0))
  expect(info).toHaveBeenCalledTimes(2)
  const action = info.mock.calls[0]?.[1]?.action as Action
  act(() => action.onClick({} as never))
  expect(studio.panels.get().isPanelOpen).toBe(false)
})
