import { QA_STAGE_ELEMENT_TYPE } from '@protocol/room/questions'
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import { captionsOf } from '../../captions/captionsOf'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import QuestionOnStage from './QuestionOnStage'
import { questionStageOf } from './questionStageOf'

afterEach(cleanup)

test('a question on stage makes room for the poll that comes after it, and comes back', () => {
  const question = { id: 'q1', type: QA_STAGE_ELEMENT_TYPE, data: { id: 'q1', question: 'Do you ship?' } }
  const poll = { id: 'p1', type: 'poll', data: {} }
  const { studio, room } = createTestStudio({ as: 'guest', room: { activeElements: [poll, question] } })
  render(
    <StudioContext value={studio}>
      <QuestionOnStage />
    </StudioContext>,
  )
  const isLeaving = () => screen.getByRole('region', { hidden: true }).hasAttribute('inert')
  expect(isLeaving()).toBe(false)
  act(() => room.patch({ activeElements: [question, poll] }))
  expect(isLeaving()).toBe(true)
  act(() => room.patch({ activeElements: [question] }))
  expect(isLeaving()).toBe(false)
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
  const footOf = () => Number.parseInt(screen.getByRole('region').style.bottom.replace(/\D*/, ''), 10)
  const before = footOf()
  act(() => captionsOf(studio).patch({ barHeight: 60 }))
  expect(footOf()).toBeGreaterThanOrEqual(before + 60)
})
