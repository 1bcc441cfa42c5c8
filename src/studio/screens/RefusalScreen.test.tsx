import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { RefusalScreen } from './RefusalScreen'

it('offers the dashboard only to people who have one: a patient would be asked to sign in', () => {
  const offers = (as: 'host' | 'guest') => {
    const { studio } = createTestStudio({ as })
    const refusal = { code: 'visit_ended', message: 'Ask your provider for a new link.', isClinicWall: true }
    studio.mediaAccess.set({ at: 'refused', refusal })
    const { unmount } = render(
      <StudioContext value={studio}>
        <RefusalScreen />
      </StudioContext>,
    )
    expect(screen.getByText(refusal.message)).toBeDefined()
    const button = screen.queryByRole('button', { name: 'Back to dashboard' })
    unmount()
    return button !== null
  }
  expect([offers('host'), offers('guest')]).toEqual([true, false])
})
