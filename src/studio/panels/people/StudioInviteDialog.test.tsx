/*
 * Checks that the invite dialog loads the speakers of the webinar that the status request reports,
 * whichever webinar id the studio was entered with.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import StudioInviteDialog from './StudioInviteDialog'

afterEach(cleanup)

it.each([
  ['has only opened the room', ''],
  ['has stayed after another one', 'w1'],
])('invites speakers to the webinar that is held, if its host %s', async (_, webinarId) => {
  // Each webinar answers with a differently named speaker, so the name on screen tells which id
  // was asked for: Former for w1, Sam for w2.
  const speaker = (name: string) => () => ({ speakers: [{ id: name, name, email: '', link: name }] })
  fakeApi({
    'GET /webinar-viewer/demo/status': () => ({ status: 'live', webinarId: 'w2' }),
    'GET /webinar-speakers/w1': speaker('Former'),
    'GET /webinar-speakers/w2': speaker('Sam'),
  })
  const { studio } = createTestStudio({ as: 'host', entry: { webinarId }, room: { sessionType: 'webinar' } })
  render(
    <WithQueries>
      <StudioContext value={studio}>
        <StudioInviteDialog isOpen onClose={() => {}} />
      </StudioContext>
    </WithQueries>,
  )
  await screen.findByText('Sam')
  // Former is looked for only after Sam has appeared; before that, the name would be missing
  // simply because nothing had loaded.
  expect([screen.queryByText('Former'), !!screen.getByLabelText('Audience link')]).toEqual([null, true])
})
