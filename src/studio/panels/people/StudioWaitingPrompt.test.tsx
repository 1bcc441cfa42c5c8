/*
 * Checks that a waiting guest's message adds a read button to the prompt without a new render from
 * outside.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import StudioWaitingPrompt from './StudioWaitingPrompt'

it('offers to read what a waiting guest writes, as soon as it comes', () => {
  const { studio } = createTestStudio({ as: 'host' })
  const { store } = studio.waitingRoom
  const guest = { odId: 'gus', odName: 'Gus', isRegistered: false, joinedAt: 1 }
  // The same builder makes messages from both sides, which differ by fromHost.
  const said = (id: string, fromHost: boolean) => ({
    id,
    odId: 'gus',
    message: id,
    senderName: '',
    fromHost,
    sentAt: id,
  })
  store.set({ waitingParticipants: [guest] })
  render(
    <StudioContext value={studio}>
      <StudioWaitingPrompt />
    </StudioContext>,
  )
  const read = () => screen.queryByRole('button', { name: 'Read message from Gus' })?.textContent
  expect(read()).toBeUndefined()
  // Two messages arrive but one is the host's own reply, so the button counts 1, not 2.
  act(() => store.set({ chatsByParticipant: { gus: [said('Hello?', false), said('One moment', true)] } }))
  expect(read()).toBe('Message (1)')
})
