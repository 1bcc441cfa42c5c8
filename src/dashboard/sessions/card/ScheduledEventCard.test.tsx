import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { ScheduledEventCard } from './ScheduledEventCard'

afterEach(cleanup)

it.each([
  ['live_stream', true, ['Copy registration link', 'Registrants']],
  ['live_stream', false, []],
  ['meeting', true, ['Copy registration link', 'Registrants']],
  ['meeting', false, []],
  ['webinar', true, ['Copy attendee link', 'Registrants']],
])('a %s with registration %s offers its host %j', (session_type, require_registration, expected) => {
  const session = { id: 's', title: 'Drop', status: 'scheduled', session_type, require_registration }
  render(
    <QueryClientProvider client={new QueryClient()}>
      <ScheduledEventCard session={session} rooms={[]} />
    </QueryClientProvider>,
  )
  const offered = screen.queryAllByRole('button').map((button) => button.textContent || button.ariaLabel)
  expect(offered).toEqual(expected)
})
