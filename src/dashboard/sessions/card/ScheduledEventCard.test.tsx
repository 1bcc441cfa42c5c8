import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { ScheduledEventCard } from './ScheduledEventCard'

afterEach(cleanup)

const show = (fields: object) =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <ScheduledEventCard session={{ id: 's', title: 'Drop', status: 'scheduled', ...fields }} rooms={[]} />
    </QueryClientProvider>,
  )

it.each([
  ['live_stream', true, ['Copy registration link', 'Registrants']],
  ['live_stream', false, []],
  ['meeting', true, ['Copy registration link', 'Registrants']],
  ['meeting', false, []],
  ['webinar', true, ['Copy attendee link', 'Registrants']],
])('a %s with registration %s offers its host %j', (session_type, require_registration, expected) => {
  show({ session_type, require_registration })
  const offered = screen.queryAllByRole('button').map((button) => button.textContent || button.ariaLabel)
  expect(offered).toEqual(expected)
})

it('tells the team the name that only they see', () => {
  show({ session_type: 'webinar', internal_name: 'Q2 launch, second try' })
  expect(screen.getByTitle('Internal name').textContent).toBe('Q2 launch, second try')
})
