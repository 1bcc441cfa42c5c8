/*
 * Tests the whole stage through what a viewer would find on it, and through the box it writes to
 * the shared contentRoom. The cases cover state that has to survive or give way between renders:
 * the gallery page, the place kept for slides and the memory that somebody was on stage.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { createLive } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { getSubscriptionBudget } from '@/realtime/engine/subscriptions/budget'
import { RealtimeSessionContext } from '@/realtime/engine/useRealtimeSession'
import { contentRoom } from '../contentRoom'
import { sceneCanvasTemplate } from '../rules/scenes/canvasTemplates'
import { MainStage } from './MainStage'

// Unmounting also runs the effect cleanups that take back what the stage wrote to contentRoom,
// which outlives each test.
afterEach(cleanup)

it("leaves nobody on a gallery's last page when that has gone and a newcomer opens it again", () => {
  // Two to a page, so three people make two pages.
  const subscriptionBudget = { ...getSubscriptionBudget(), VISIBLE_VIDEO_MAX: 2 }
  const gallery = (...names: string[]) => (
    <MainStage
      layout="gallery"
      participants={names.map((name) => ({ id: name, rawUid: name, name, isCameraOn: false }))}
      subscriptionBudget={subscriptionBudget}
    />
  )
  const { rerender } = render(gallery('Ada', 'Ben', 'Cleo'))
  fireEvent.click(screen.getByRole('button', { name: 'Next page' }))
  expect(screen.queryByRole('group', { name: 'Ada' })).toBeNull()
  // One page is left, so the stage must go back to page 0 and stay there when Dora opens the
  // second page again.
  rerender(gallery('Ada', 'Ben'))
  rerender(gallery('Ada', 'Ben', 'Dora'))
  screen.getByRole('group', { name: 'Ada' })
  screen.getByText('1 / 2')
})

it.each([
  ['presentation', true],
  ['fireside', false],
])('leaves uploaded slides the place of a shared screen in the scene "%s": %s', (scene, hasPlace) => {
  const ada = { id: 'ada', rawUid: 'ada', name: 'Ada', isCameraOn: false }
  render(<MainStage layout="gallery" participants={[ada]} sceneCanvasItems={sceneCanvasTemplate(scene)} />)
  expect(contentRoom.get().box).toBeNull()
  // Slides ask for a place through this flag. In a scene they get one only if it has a box for a
  // shared screen.
  act(() => contentRoom.patch({ isWanted: true }))
  expect(contentRoom.get().box !== null).toBe(hasPlace)
  screen.getByRole('group', { name: 'Ada' })
  // Withdrawing the wish must clear the box, and it leaves the shared flag unset for the next
  // case.
  act(() => contentRoom.patch({ isWanted: false }))
  expect(contentRoom.get().box).toBeNull()
})

it('speaks of a stage that nobody has entered yet only until somebody was on it', () => {
  const ada = { id: 'ada', rawUid: 'ada', name: 'Ada', isCameraOn: false }
  const session = createLive({ ...DEFAULT_SESSION, joined: true })
  const stageOf = (...participants: (typeof ada)[]) => (
    <RealtimeSessionContext value={session}>
      <MainStage layout="gallery" participants={participants} />
    </RealtimeSessionContext>
  )
  const { rerender } = render(stageOf())
  screen.getByText('Nobody is on stage yet')
  rerender(stageOf(ada))
  // A rerender keeps the same MainStage and its state; a fresh mount would have forgotten Ada.
  rerender(stageOf())
  screen.getByText('Nobody is on stage right now')
})
