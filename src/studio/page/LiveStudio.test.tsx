import { act, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { announcementsOf } from '../announcements/Announcements'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { LiveStudio } from './LiveStudio'

it('shows what a host announces in a sales room too', async () => {
  const { studio } = createTestStudio({ entry: { room: readStudioRoom('demo', { kind: 'sales' }) } })
  render(
    <StudioContext value={studio}>
      <LiveStudio />
    </StudioContext>,
  )
  act(() => announcementsOf(studio).receive({ message: 'We start again in five minutes.' }))
  expect(await screen.findByRole('button', { name: 'Dismiss' }, { timeout: 4_000 })).toBeTruthy()
})
