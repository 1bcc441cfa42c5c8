/*
 * Checks that share links appear only once a webinar is no draft, and that the start button is
 * worded by session type. The webinars are partial objects cast to the full type, with their state
 * taken from the real computeEventPageState.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { NextStep, ShareSection } from './sections'
import type { ManagedWebinar } from './useManagedWebinar'

afterEach(cleanup)

it.each([
  ['draft', false],
  ['scheduled', true],
])('hands out the links of a webinar that is %s: %s', (status, isOffered) => {
  const webinar = { id: 'w', title: 'Tour', attendeeLink: 'https://halvo.example/tour' }
  render(
    <ShareSection webinar={{ ...webinar, state: computeEventPageState({ status }) } as ManagedWebinar} />,
  )
  // queryByText returns null where getByText would throw, so one assertion serves both rows. Links
  // and notice must be exact opposites.
  expect(screen.queryByText(webinar.attendeeLink) !== null).toBe(isOffered)
  expect(screen.queryByText(/once the webinar is published/) === null).toBe(isOffered)
})

it.each([
  ['webinar', 'Start Webinar'],
  ['meeting', 'Join'],
  ['live_stream', 'Go Live'],
])('calls the start of a %s "%s", as its card does', (session_type, label) => {
  const session = { session_type, start_link: '/Studio?roomId=r' }
  // Without can_start, NextStep would render nothing and there would be no button to read.
  const state = { ...computeEventPageState({ status: 'scheduled' }), can_start: true }
  render(<NextStep session={session} webinar={{ state } as ManagedWebinar} onStart={() => {}} />)
  expect(screen.getByRole('button').textContent).toBe(label)
})
