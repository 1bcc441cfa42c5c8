/*
 * Renders two messages side by side, one with the defaults and one with its role and severity
 * replaced, to check how each is announced and that the dismiss button reaches its caller.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { Alert } from './Alert'

afterEach(cleanup)

it('is read out at once, unless a caller wants it quieter, and can be dismissed', async () => {
  const dismiss = vi.fn()
  render(
    <>
      <Alert title="No connection" headingTag="h2" onDismiss={dismiss}>
        Check your network.
      </Alert>
      <Alert role="status" severity="info">
        Saved
      </Alert>
    </>,
  )
  // getByRole fails on two matches, so this also shows that the second message gave up the alert
  // role.
  expect(screen.getByRole('alert').textContent).toContain('Check your network.')
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('No connection')
  expect(screen.getByRole('status').textContent).toBe('Saved')
  await userEvent.click(screen.getByRole('button', { name: 'Dismiss' }))
  expect(dismiss).toHaveBeenCalledOnce()
})
