import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import { captionsOf } from '../../captions/captionsOf'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import QuestionOnStage from './QuestionOnStage'
import { questionStageOf } from './questionStageOf'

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
