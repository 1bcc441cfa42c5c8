import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import StudioImpactPanel from './StudioImpactPanel'

afterEach(cleanup)

it.each([
  ['a colleague', true],
  ['a co-host from another workspace', false],
])('offers %s who hosts the sales of the room: %s', (_, isOfTeam) => {
  fakeApi({ '*': () => ({}) })
  const room = readStudioRoom('demo', { role: 'cohost', isOfTeam })
  const { studio } = createTestStudio({ as: 'host', entry: { room } })
  render(
    <StudioContext value={studio}>
      <StudioImpactPanel />
    </StudioContext>,
    { wrapper: WithQueries },
  )
  expect(screen.queryByRole('tab', { name: 'Commerce' }) !== null).toBe(isOfTeam)
})
