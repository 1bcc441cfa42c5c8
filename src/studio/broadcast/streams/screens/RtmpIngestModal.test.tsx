/*
 * Renders the ingest dialog with one existing endpoint and checks its badge and the messages that
 * follow a request without and with a name.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import { RTMP_INGEST_UNAVAILABLE_MESSAGE } from '@/lib/streamPlatforms'
import { collectToasts } from '@/lib/testing/collectToasts'
import RtmpIngestModal from './RtmpIngestModal'

it('asks for a name, and then says that no endpoint can be made', async () => {
  const toasts = collectToasts()
  // The status is "live", yet the badge is expected to read "Inactive": the card accepts "active"
  // alone.
  const endpoint = { id: '1', name: 'Desk', status: 'live', rtmpUrl: 'rtmp://a/b', streamKey: 'hush' }
  const { unmount } = render(<RtmpIngestModal isOpen onClose={() => {}} existingIngests={[endpoint]} />)
  expect(screen.queryByText('Inactive')).not.toBeNull()
  // The first Enter comes after a single space, which trims to nothing and asks for a name. The
  // second finds " Desk" and reports that ingest is unavailable.
  await userEvent.type(screen.getByPlaceholderText(/^Encoder name/), ' {Enter}Desk{Enter}')
  expect(toasts.titles()).toEqual(['Please enter a name for the ingest', RTMP_INGEST_UNAVAILABLE_MESSAGE])
  unmount()
})
