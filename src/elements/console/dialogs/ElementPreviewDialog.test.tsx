/*
 * Renders the preview of a talking point that is set to hide after one millisecond, and expects
 * its headline in the dialog. The check is repeated for up to five seconds, because the dialog
 * imports its stages on demand.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import ElementPreviewDialog from './ElementPreviewDialog'

vi.mock('@/lib/look/addStyleSheet', () => ({ addStyleSheet: vi.fn<() => void>() }))

afterEach(cleanup)

it('keeps a talking point in view that hides by itself on stage', async () => {
  const data = { headline: 'Welcome', auto_hide_ms: 1, design: { v: 2 } }
  render(<ElementPreviewDialog element={{ id: 'p', type: 'talking_point', data }} onClose={() => {}} />)
  await vi.waitFor(() => expect(screen.getByRole('dialog').textContent).toContain('Welcome'), 5_000)
})
