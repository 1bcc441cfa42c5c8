/*
 * Runs the deletion screen against a fake API and a fake clock, and checks its heading, its
 * message and the tokens it sends. Each test scripts the answers to the status request and then
 * lets time pass, so that the screen asks again without real waiting.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { AccountDeletionScreen } from './AccountDeletionScreen'

const STATUS = 'GET /auth/account-deletion-status'

/**
 * The async form also lets pending promises settle, so even `pass(0)` brings in the first answer.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const heading = () => screen.getByRole('heading').textContent

beforeEach(() => {
  vi.useFakeTimers()
})

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('follows the deletion with the newest status token until the account is gone', async () => {
  // One answer for each question: still pending with a new token, a failure, then completed.
  const answers = [{ pending: true, deletionStatusToken: 'next' }, refusal(503), { completed: true }]
  const sent = fakeApi({ [STATUS]: () => answers.shift() ?? {} })
  render(<AccountDeletionScreen statusToken="first" />)
  await pass(0)
  expect(heading()).toBe('Deletion is in progress')
  await pass(10_000)
  expect(heading()).toBe('Deletion needs attention')
  expect(screen.getByRole('status').textContent).toMatch(/^We cannot check/)
  await pass(10_000)
  expect(heading()).toBe('Your account has been deleted')
  expect(screen.getByRole('button', { name: 'Back to sign in' })).toBeTruthy()
  await pass(60_000)
  const tokens = sent.map(({ headers }) => headers.get('Authorization'))
  // The failure brought no token, so "next" is sent again. Just three requests in spite of the
  // extra minute show that asking ends on completion.
  expect(tokens).toEqual(['Bearer first', 'Bearer next', 'Bearer next'])
})

test('an answer that knows of no deletion needs attention', async () => {
  // Neither pending nor completed, which counts as no word on the deletion.
  fakeApi({ [STATUS]: () => ({ success: true }) })
  render(<AccountDeletionScreen initialStatus={{ pending: true, message: 'Two files are left.' }} />)
  expect(screen.getByText('Two files are left.')).toBeTruthy()
  await pass(0)
  expect(heading()).toBe('Deletion needs attention')
})
