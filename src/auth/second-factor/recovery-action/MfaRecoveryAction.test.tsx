/*
 * Opens the recovery page with a made-up link and a fake API, presses its button and checks what
 * the page says and sends. The cases cover a lost answer followed by a refusal, two quick presses,
 * and drawing the page again after a request began.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import MfaRecoveryAction from './MfaRecoveryAction'

afterEach(cleanup)

/** A document that was opened with a link. */
function openLink(action: string, routes: Parameters<typeof fakeApi>[0]) {
  // Deletes itself on the first call, so a later render can get the link only from what the link
  // module still holds.
  const __takeMfaRecoveryLink = () => {
    Reflect.deleteProperty(window, '__takeMfaRecoveryLink')
    return { action, token: 'secret', valid: true }
  }
  Object.assign(window, { __takeMfaRecoveryLink })
  const sent = fakeApi(routes)
  const page = render(<MfaRecoveryAction />)
  const press = () => act(async () => void fireEvent.click(screen.getByRole('button')))
  return { sent, press, page }
}

const title = () => screen.getByRole('heading').textContent

it.each([
  ['confirm', "This link can't be used again"],
  ['cancel', "This link can't be used"],
])('tells after a lost answer what a used %s link means', async (action, expected) => {
  // The first try fails like a broken connection and the second finds the challenge expired. The
  // title then depends on the action.
  let tries = 0
  const answer = () => {
    if (tries++ === 0) throw new TypeError('Failed to fetch')
    return refusal(400, { code: 'MFA_CHALLENGE_EXPIRED' })
  }
  const { press, sent } = openLink(action, { [`POST /auth/mfa/recovery/${action}`]: answer })
  await press()
  expect(screen.getByRole('alert').textContent).toContain("couldn't reach the server")
  await press()
  expect(title()).toBe(expected)
  expect(screen.queryByRole('button')).toBeNull()
  expect(sent.map(({ init }) => [init.credentials, init.referrerPolicy])).toEqual([
    ['omit', 'no-referrer'],
    ['omit', 'no-referrer'],
  ])
})

it('sends one request for two quick presses, and never offers a link again that may be used up', async () => {
  // This promise never settles, so the second press meets a request that is still running.
  const { press, sent, page } = openLink('cancel', {
    'POST /auth/mfa/recovery/cancel': () => new Promise(() => {}),
  })
  await press()
  await press()
  expect(sent).toHaveLength(1)
  // No answer has come, yet the new page must find no link.
  page.unmount()
  render(<MfaRecoveryAction />)
  expect(title()).toBe("This link isn't complete")
})
