/*
 * Renders the question card in a test studio and checks when it gives way, when it returns and how
 * high it stands. The first tests put questions on stage through the room's active elements; the
 * last two use the host's preview, which needs no live element. Leaving is read from the inert
 * attribute, because the card stays in the document while it goes.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { QA_STAGE_ELEMENT_TYPE } from '@protocol/room/questions'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import type * as CardModule from '@/audience/questions/stage/StageQuestionCard'
import { captionsOf } from '../../captions/captionsOf'
import { readStudioAddress } from '../../gate/studioAddress'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import QuestionOnStage from './QuestionOnStage'
import { questionStageOf } from './questionStageOf'

/**
 * In the test the page has no height and ignores offsets from it, so the mock stores the offset
 * here.
 */
const shownAt = vi.hoisted(() => ({ px: 0 }))
// The mock wraps the real card, so the tests still see its true text, buttons and inert state, and
// only the offset is recorded on the way. The record is hoisted because Vitest moves this call
// above the imports.
vi.mock('@/audience/questions/stage/StageQuestionCard', async (importOriginal) => {
  const { StageQuestionCard } = await importOriginal<typeof CardModule>()
  const Card: typeof StageQuestionCard = (props) => {
    shownAt.px = props.bottomOffsetPx ?? 0
    return <StageQuestionCard {...props} />
  }
  return { StageQuestionCard: Card }
})

afterEach(cleanup)

test('a question on stage makes room for the poll that comes after it, and comes back; an earlier poll stays earlier when it is edited', () => {
  const question = { id: 'q1', type: QA_STAGE_ELEMENT_TYPE, data: { id: 'q1', question: 'Do you ship?' } }
  const poll = { id: 'p1', type: 'poll', data: {} }
  // The order of the elements matters: the question comes last here, so the poll is the earlier
  // one and does not push it away.
  const { studio, room } = createTestStudio({ as: 'guest', room: { activeElements: [poll, question] } })
  render(
    <StudioContext value={studio}>
      <QuestionOnStage />
    </StudioContext>,
  )
  // The hidden option lets the query find the card even when it is kept out of the accessibility
  // tree, as a leaving card may be.
  const isLeaving = () => screen.getByRole('region', { hidden: true }).hasAttribute('inert')
  expect(isLeaving()).toBe(false)
  act(() => room.patch({ activeElements: [question, poll] }))
  expect(isLeaving()).toBe(true)
  act(() => room.patch({ activeElements: [question] }))
  expect(isLeaving()).toBe(false)
  // Here the poll is last in the array but has the lower _shownAt, 1 against 2. The question must
  // stay, which shows that the time decides over the position.
  act(() =>
    room.patch({
      activeElements: [
        { ...question, _shownAt: 2 },
        { ...poll, _shownAt: 1 },
      ],
    }),
  )
  expect(isLeaving()).toBe(false)
})

test('a guest whose order a question covers closes it for themselves; it comes back when the host shows it again', () => {
  // The question id stays q1 and only the publication id differs, so showing it a second time can
  // be told from the showing that the guest closed.
  const shown = (publication: string) => ({
    id: 'q1',
    type: QA_STAGE_ELEMENT_TYPE,
    data: { id: 'q1', question: 'Do you ship?', stage_publication_id: publication },
  })
  const { studio, room } = createTestStudio({ as: 'guest', room: { activeElements: [shown('first')] } })
  render(
    <StudioContext value={studio}>
      <QuestionOnStage />
    </StudioContext>,
  )
  const isLeaving = () => screen.getByRole('region', { hidden: true }).hasAttribute('inert')
  fireEvent.click(screen.getByRole('button', { name: 'Close' }))
  expect(isLeaving()).toBe(true)
  // Closing is local to the guest: the room still has its element, and everybody else goes on
  // seeing the question.
  expect(room.get().activeElements).toHaveLength(1)
  act(() => room.patch({ activeElements: [shown('second')] }))
  expect(isLeaving()).toBe(false)
})

test('recordings show a question on stage without a button to close it', () => {
  const question = { id: 'q1', type: QA_STAGE_ELEMENT_TYPE, data: { id: 'q1', question: 'Do you ship?' } }
  // The recorder entry is read from an address, as for a real recording, and not put together by
  // hand.
  const { recorder } = readStudioAddress('?recorder=true')
  const { studio } = createTestStudio({ entry: { recorder }, room: { activeElements: [question] } })
  render(
    <StudioContext value={studio}>
      <QuestionOnStage />
    </StudioContext>,
  )
  expect(screen.getByText('Do you ship?')).toBeTruthy()
  // No button of any kind is allowed, since nobody could press it in a recording.
  expect(screen.queryByRole('button')).toBeNull()
})

test('a question on stage makes room for the captions panel, which it would cover', () => {
  const { studio } = createTestStudio({ as: 'host' })
  questionStageOf(studio).preview.set(toStageQuestion({ id: 'q1', question: 'Do you ship?' }))
  render(
    <StudioContext value={studio}>
      <QuestionOnStage />
    </StudioContext>,
  )
  const isLeaving = () => screen.getByRole('region', { hidden: true }).hasAttribute('inert')
  expect(isLeaving()).toBe(false)
  // The preview itself is not cleared; the open captions panel alone makes the card leave.
  act(() => captionsOf(studio).patch({ isPanelOpen: true }))
  expect(isLeaving()).toBe(true)
})

test('a question on stage stands above the captions, which give its answer', () => {
  const { studio } = createTestStudio({ as: 'host' })
  questionStageOf(studio).preview.set(toStageQuestion({ id: 'q1', question: 'Do you ship?' }))
  render(
    <StudioContext value={studio}>
      <QuestionOnStage />
    </StudioContext>,
  )
  // The offset is compared with its earlier value, so the test does not depend on the layout's
  // base height.
  const before = shownAt.px
  act(() => captionsOf(studio).patch({ barHeight: 60 }))
  // A gap may be added on top of the 60 px bar, hence at least 60 and not exactly 60.
  expect(shownAt.px).toBeGreaterThanOrEqual(before + 60)
})
