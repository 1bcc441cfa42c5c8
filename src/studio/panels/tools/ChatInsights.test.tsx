/*
 * Renders the chat insights over a test show whose library holds one checkout offer, clicks the
 * suggested action and checks that the offer is staged for the host only.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { stageElementsOf } from '../../elements/StageElements'
import { createTestShow, idOf } from '../../production/testing/createTestShow'
import { StudioContext } from '../../state/useStudio'
import { ChatInsights } from './ChatInsights'

it('shows the host alone which offer it has found', async () => {
  const offer = { id: idOf('1'), name: 'For the Millers', type: 'checkout', data: {} }
  const { studio, room } = await createTestShow({ elements: [offer] })
  const ask = (user: string) => ({ id: user, userId: user, user, message: 'What is the price?' })
  room.patch({ chatHistory: ['Al', 'Bo', 'Cy'].map((name) => ({ ...ask(name), channel: 'Everyone' })) })
  render(
    <StudioContext value={studio}>
      <ChatInsights />
    </StudioContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Take Action' }))
  // The click handler doesn't hand back its promise, so the test polls until the library has
  // loaded and the preview stands.
  await waitFor(() =>
    expect(stageElementsOf(studio).get()).toMatchObject([{ element: { name: offer.name }, isStaged: true }]),
  )
  // Staging must leave the room's shared list untouched.
  expect(room.get().activeElements).toEqual([])
})
