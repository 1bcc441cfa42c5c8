import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { WaitingForHostScreen } from './WaitingForHostScreen'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'hana' } }) }))

it('lets a signed-in host whom a link for guests has made one in as herself: she would wait for herself', () => {
  const { studio } = createTestStudio()
  render(
    <StudioContext value={studio}>
      <WaitingForHostScreen />
    </StudioContext>,
  )
  expect(screen.getByRole('button', { name: 'Join with your account' })).toBeDefined()
})
