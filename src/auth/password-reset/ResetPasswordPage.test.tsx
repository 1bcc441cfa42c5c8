/*
 * Tests the reset page from the outside: each case opens it at an address, with or without a link
 * token, and looks at the fields, links and texts that appear. The token lives in a mocked
 * settings module, where it is set before rendering and cleared by the page itself. Requests are
 * answered by fakeApi, which also records them, so that the cases can check what was sent.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'

/**
 * Vitest moves vi.mock above the other statements, so the object that its factory uses has to be
 * hoisted along with it.
 */
const captured = vi.hoisted(() => ({ token: '' }))
vi.mock('@/lib/settings/appParams', async (importActual) => ({
  ...(await importActual<object>()),
  getCapturedResetToken: () => captured.token,
  clearCapturedResetToken: () => {
    captured.token = ''
  },
}))

/**
 * Loaded once the mock is in place, so the page reads and clears the token above.
 */
const { default: ResetPasswordPage } = await import('./ResetPasswordPage')

afterEach(cleanup)

/**
 * The token has to be set before rendering, because the page reads it for its very first state.
 */
const open = (search: string, token = '') => {
  captured.token = token
  render(
    <MemoryRouter initialEntries={[`/ResetPassword${search}`]}>
      <ResetPasswordPage />
    </MemoryRouter>,
  )
}
const type = (label: string, value: string) =>
  fireEvent.input(screen.getByLabelText(label), { target: { value } })
/**
 * The async act lets the pending promises of the submission run before the test looks at the page.
 */
const submit = () => act(async () => screen.getByRole('button', { name: 'Reset Password' }).click())

function typePassword(password: string) {
  type('New Password', password)
  type('Confirm Password', password)
}

it('takes the digits of a pasted code, and sends nothing while a field is wrong', async () => {
  const sent = fakeApi({ 'POST /auth/recoveryWithCode': () => ({}) })
  open('?email=Ada@Example.com&returnTo=/demo')
  // Ten characters with eight digits, of which the first six are kept.
  type('6-Digit Code', '12 34-5678')
  expect(screen.getByLabelText<HTMLInputElement>('6-Digit Code').value).toBe('123456')
  // Nine characters, one fewer than the minimum; "long enough" has eleven and passes.
  typePassword('too short')
  await submit()
  expect(screen.getByRole('alert').textContent).toBe('Password must be at least 10 characters.')
  expect(sent.filter(({ method }) => method === 'POST')).toEqual([])
  typePassword('long enough')
  await submit()
  // The email has lost its capitals, and the repeated password isn't part of the request.
  expect(sent.at(-1)?.body).toEqual({ email: 'ada@example.com', code: '123456', password: 'long enough' })
  expect(screen.getByRole('link', { name: 'Go to Sign In' }).getAttribute('href')).toBe(
    '/Login?email=ada%40example.com&returnTo=%2Fdemo',
  )
})

it('promises no sign-in to an account that staff have closed', async () => {
  fakeApi({ 'POST /auth/recoveryWithCode': () => ({ isClosed: true }) })
  open('?email=ada@example.com')
  type('6-Digit Code', '123456')
  typePassword('long enough')
  await submit()
  // Serves as a check, as getByText throws if the heading is missing.
  screen.getByText('Password updated')
  expect(screen.queryByText(/You can now sign in/)).toBeNull()
})

it('keeps what was typed when somebody takes the code instead of the link, and gives it to the next door', () => {
  fakeApi({})
  // The address names no email, so the look-up of the link is skipped and the email field is
  // shown.
  open('?returnTo=/demo', 'x'.repeat(43))
  fireEvent.input(screen.getByLabelText('Email Address'), { target: { value: 'ada@example.com' } })
  typePassword('long enough')
  act(() => screen.getByRole('button', { name: 'Have a code?' }).click())
  expect(document.activeElement).toBe(screen.getByLabelText('6-Digit Code'))
  expect(screen.getByLabelText<HTMLInputElement>('New Password').value).toBe('long enough')
  // The typed email never entered the context, yet the link has to carry it.
  expect(screen.getByRole('link', { name: 'Request a new link' }).getAttribute('href')).toBe(
    '/ForgotPassword?email=ada%40example.com&returnTo=%2Fdemo',
  )
})

it('offers a fresh link in place of a spent one, and holds a link for one visit only', async () => {
  fakeApi({ 'POST /auth/recoveryWithToken': () => refusal(400, { code: 'RESET_LINK_INVALID' }) })
  open('?email=ada@example.com&link=1', 'x'.repeat(43))
  // The effects have run by now: the source is empty, while the page goes on with the copy in its
  // state.
  expect(captured.token).toBe('')
  typePassword('long enough')
  await submit()
  expect(screen.getByRole('alert').textContent).toBe('This link is invalid or has expired.')
  expect(screen.getByLabelText<HTMLInputElement>('Email Address').value).toBe('ada@example.com')
})

it('asks for no password when the link has run out, and calls the first one no new one', async () => {
  const link = vi.fn<() => object>(() => refusal(400, { code: 'RESET_LINK_INVALID' }))
  const sent = fakeApi({ 'POST /auth/recoveryLink': link })
  open('?email=ada@example.com&link=1', 'x'.repeat(43))
  // Nothing is submitted here. The look-up on opening is enough to replace the form, hence the
  // wait.
  expect((await screen.findByRole('alert')).textContent).toBe('This link is invalid or has expired.')
  const asked = sent.find(({ path }) => path === '/auth/recoveryLink')
  expect(asked?.body).toEqual({ email: 'ada@example.com', resetToken: 'x'.repeat(43) })
  // The second half needs a new page, as the first one keeps its mode in state.
  cleanup()
  link.mockReturnValue({ success: true, isFirstPassword: true })
  open('?email=ada@example.com&link=1', 'x'.repeat(43))
  expect(await screen.findByRole('button', { name: 'Set Password' })).toBeTruthy()
})

it('starts with a fresh link when the address held one that cannot be used', () => {
  fakeApi({})
  // The address announces a link, but there is no token for it.
  open('?link=1')
  expect(screen.getByRole('button', { name: 'Send Reset Link' })).toBeTruthy()
})
