/*
 * Runs the whole login page against a fake API and checks what was sent, shown, stored and opened.
 * `signIn` renders the page, types fixed credentials, presses the button and returns the login
 * requests; a test gives it the login answer to play back. Both browser storages are emptied
 * before each test, and navigation is mocked so that the test page stays where it is.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { getAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import LoginPage from './LoginPage'

const TOKEN = tokenOf('1')
let assign: ReturnType<typeof vi.spyOn>

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  assign = vi.spyOn(window.location, 'assign').mockReturnValue()
})
afterEach(cleanup)

const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label)
const type = (label: string, value: string) => fireEvent.input(field(label), { target: { value } })
/**
 * The async `act` flushes the updates that the click sets off. Work that may take longer is
 * awaited with `waitFor` in the tests.
 */
const press = () => act(async () => screen.getByRole('button', { name: 'Sign In' }).click())

async function signIn(answer: () => object, search = '') {
  const sent = fakeApi({
    'GET /auth/turnstile': () => ({}),
    'GET /auth/restore-token': () => ({ success: true, token: TOKEN }),
    'POST /auth/login': answer,
  })
  render(
    <MemoryRouter initialEntries={[`/Login${search}`]}>
      <LoginPage />
    </MemoryRouter>,
  )
  type('Email', 'Ada@Example.com')
  type('Password', ' with blanks ')
  await press()
  // Drops other requests to the fake API, so that `sent[0]` and the length speak of login attempts
  // alone.
  return sent.filter(({ path }) => path === '/auth/login')
}

it('signs in as typed and goes where the link came from', async () => {
  const sent = await signIn(() => ({ success: true, token: TOKEN, user: { id: '1' } }), '?returnTo=/demo')
  expect(sent[0]?.body).toEqual({ email: 'ada@example.com', password: ' with blanks ', remember: true })
  await waitFor(() => expect(assign).toHaveBeenCalledWith('/demo'))
  expect(getAuthToken()).toBe(TOKEN)
})

it.each([
  [
    'a refusal in the server’s words',
    () => refusal(400, { message: 'This account is locked.' }),
    'This account is locked.',
  ],
  [
    'whom to write to when staff have paused the account',
    () => refusal(403, { message: 'This account is paused.', code: 'ACCOUNT_PAUSED' }),
    'This account is paused. support@halvo.example',
  ],
  ['a refusal without words', () => refusal(500), 'Invalid email or password'],
  ['a network that is gone', () => Promise.reject(new TypeError('Failed to fetch')), 'Unable to connect'],
  ['a page instead of an answer', () => new Response('<!doctype html>'), 'Something went wrong'],
  [
    'a second factor that cannot be asked for',
    () => ({ success: true, token: TOKEN, mfa: { required: true } }),
    'Sign-in verification could not be started',
  ],
])('shows %s, keeps what was typed and stays', async (_, answer, words) => {
  await signIn(answer)
  expect(screen.getByRole('alert').textContent).toContain(words)
  expect(field('Email').value).toBe('Ada@Example.com')
  expect(field('Password').value).toBe(' with blanks ')
  // The answer in the last row does carry a token, so this also proves that a token beside an
  // unusable second factor is not stored.
  expect(getAuthToken()).toBe('')
  expect(assign).not.toHaveBeenCalled()
})

it('names an empty field beside it, focuses it and sends nothing', async () => {
  // This first attempt, with both fields filled, is refused and accounts for the one request
  // expected below. The second press, with the password emptied, must add none.
  const sent = await signIn(() => refusal(400))
  type('Password', '')
  await press()
  expect(field('Password').getAttribute('aria-invalid')).toBe('true')
  expect(document.activeElement).toBe(field('Password'))
  expect(sent).toHaveLength(1)
})

it('says so when the browser keeps nothing', async () => {
  // `expect.fail` throws, much as a browser's own `setItem` does when it refuses to store.
  const storage = { getItem: () => null, removeItem: () => {}, setItem: () => expect.fail('refused') }
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('sessionStorage', storage)
  // Must differ from the `TOKEN` that the fake restore call returns. If they were equal,
  // `keepSignIn` would take the cookie as proof of a durable session and would not answer "lost".
  const elsewhere = tokenOf('1', 'another session')
  await signIn(() => ({ success: true, token: elsewhere, user: { id: '1' } }))
  await waitFor(() => expect(screen.getByRole('alert').textContent).toContain('blocking the storage'))
  expect(assign).not.toHaveBeenCalled()
})
