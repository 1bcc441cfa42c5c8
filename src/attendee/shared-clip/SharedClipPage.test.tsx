import { fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import SharedClipPage from './SharedClipPage'

afterEach(() => void vi.unstubAllGlobals())

const GATED = { requires_access: true, share: { permission_type: 'password_protected' } }
const UNCUT = { clip: { title: 'Glazing', file_url: '' } }

it.each([
  ['a link that is gone', refusal(404), UNCUT, 'Unable to Load', 1],
  ['a clip that does not open', {}, refusal(403), 'Unable to Open Clip', 2],
  ['a clip that is still being cut', {}, UNCUT, 'Clip Media Unavailable', 2],
  ['a link with a password', GATED, UNCUT, 'Access Required', 1],
])('tells of %s, and asks once', async (_, link, access, heading, requests) => {
  const sent = fakeApi({ 'GET /shared-clips/abc': () => link, 'POST /shared-clips/abc/access': () => access })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/shared/clip/abc']}>
        <SharedClipPage />
      </MemoryRouter>
    </WithQueries>,
  )
  await screen.findByRole('heading', { name: heading })
  expect(sent).toHaveLength(requests)
  if (link !== GATED) return
  fireEvent.change(screen.getByLabelText('Enter password...'), { target: { value: 'kiln' } })
  fireEvent.click(screen.getByText('View Clip'))
  await screen.findByText('Clip Media Unavailable')
  expect(sent[1]?.body).toMatchObject({ password: 'kiln' })
})
