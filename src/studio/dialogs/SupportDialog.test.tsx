import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import SupportDialog from './SupportDialog'

it('names the room by its own key, whatever the link named', () => {
  const requestedRoom = '665f00000000000000000001'
  const room = readStudioRoom(requestedRoom, { roomId: 'spring-launch' })
  const { studio } = createTestStudio({ entry: { room, requestedRoom } })
  render(
    <StudioContext value={studio}>
      <SupportDialog isOpen onClose={() => {}} />
    </StudioContext>,
    { wrapper: WithQueries },
  )
  expect(screen.getByRole('code').textContent).toBe('spring-launch')
})
