/*
 * Saves a campaign with different recording links, and expects a message instead of a save when
 * the link leads to a page for the team.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { FollowUpCampaignForm } from './FollowUpCampaignForm'

afterEach(cleanup)

it.each([
  ['/Dashboard/recordings/r1', 0],
  ['/recording/share-token', 1],
  ['/PostEventReplay?webinar_id=w1', 1],
])('sends nobody a recording link that asks for the sign-in of the team: %s', async (path, saves) => {
  // include_recording is left out, so the defaults must have it on: the form checks the link only
  // then.
  const campaign = { name: 'Thanks', email_subject: 'Thanks', email_body: 'Watch it again' }
  const onSave = vi.fn(() => Promise.resolve())
  const recording_url = window.location.origin + path
  render(
    <FollowUpCampaignForm campaign={{ ...campaign, recording_url }} onSave={onSave} onCancel={() => {}} />,
  )
  fireEvent.click(screen.getByText('Save Campaign'))
  // Either the message or the save is expected: 0 saves go with 1 message, and 1 save with none.
  await vi.waitFor(() => expect(screen.queryAllByText(/opens only for your team/)).toHaveLength(1 - saves))
  expect(onSave).toHaveBeenCalledTimes(saves)
})
