/*
 * Tests the settings screens and the rules behind them: phone, password and photo checks, account
 * details and deletion, team members and second factors. Plain rules are called directly, while
 * components and hooks are rendered against a fake API that answers by method and path and records
 * what was sent. Many cases are about timing, such as a lost answer, a double submit, or a record
 * or session that changes while a request is open. They fix what is sent, what stays typed and
 * what the user is told.
 */
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { SavedSignaturesSection } from '@/contracts/saved-signatures/SavedSignaturesSection'
import { authApi } from '@/lib/api/authApi'
import { AuthProvider } from '@/lib/session/AuthProvider'
import { getAuthToken, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { isValidPhone } from './account/accountForm'
import { AccountSettingsSection } from './account/AccountSettingsSection'
import DeleteAccountDialog from './account/DeleteAccountDialog'
import { PasswordCard } from './profile/PasswordCard'
import { checkPasswords, checkPhoto, checkProfile } from './profile/profileRules'
import {
  checkTeamValues,
  fillTeamForm,
  readTeamMember,
  type TeamMember,
  toTeamValues,
} from './team/teamMember'
import TeamMemberDialog from './team/TeamMemberDialog'
import { TwoFactorSettingsCard } from './two-factor/TwoFactorSettingsCard'
import { useMfaChange } from './two-factor/useMfaChange'

vi.mock('@/lib/branding/WhiteLabelBrandingProvider', () => ({ useBrandAppName: () => 'Halvo' }))

// Unmounts what a test has rendered, so that the next one does not find two fields with the same
// label.
afterEach(cleanup)

/**
 * Gives a tree the query cache and the signed-in session, for components and hooks that read
 * either.
 */
const InSession = ({ children }: { children: ReactNode }) => (
  <WithQueries>
    <AuthProvider>{children}</AuthProvider>
  </WithQueries>
)
/**
 * Replaces the whole value of a field in one change event; it does not type key by key.
 */
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
const valueOf = (label: string) => screen.getByLabelText<HTMLInputElement>(label).value

// The rows cover the edges: 11 and 7 digits pass and a blank counts as no phone, while 6 digits,
// 16 digits and a plus in the middle are refused.
it.each([
  ['+1 (555) 000-0000', true],
  ['555-0000', true],
  [' ', true],
  ['555000', false],
  ['1'.repeat(16), false],
  ['555+0000000', false],
])('takes "%s" for a phone number: %s', (phone, isValid) => {
  // The account form and the profile form have separate checks, and each row must get the same
  // verdict from both.
  expect([isValidPhone(phone), checkProfile({ name: 'Ada', phone }) === null]).toEqual([isValid, isValid])
})

// Each password fails at a later check than the one before. The first has ten characters but no
// capital, the second no digit, the third equals the current one, and the fourth meets every rule
// but differs from the empty repetition.
it.each([
  ['abcdefghij', 'uppercase'],
  ['Abcdefghij', 'one number'],
  ['Current123456', 'different'],
  ['Abcdefghi1', 'do not match'],
])('refuses the new password %s for "%s"', (newPassword, words) => {
  expect(
    checkPasswords({ oldPassword: 'Current123456', newPassword, confirmPassword: '' })?.message,
  ).toContain(words)
})

it('goes on with the new token after a changed password, unless somebody else signed in meanwhile', async () => {
  const renewed = tokenOf('ada', '2')
  for (const [signedIn, kept] of [
    [tokenOf('ada'), renewed],
    [tokenOf('bob'), tokenOf('bob')],
  ] as const) {
    setAuthToken(tokenOf('ada'))
    // The handler sets a token before it answers, which imitates a sign-in while the request is
    // open. With Ada still signed in the renewed token is taken over; with Bob signed in his token
    // must survive.
    fakeApi({ 'POST /auth/change-password': () => (setAuthToken(signedIn), { token: renewed }) })
    await authApi.changePassword('old', 'new', 'this browser')
    expect(getAuthToken()).toBe(kept)
  }
})

it('keeps a session that only this tab has to this tab after a changed password', async () => {
  // Without "remember" the session belongs to this tab. The renewed token must be in use
  // afterwards and yet not appear in localStorage, where other tabs could read it.
  setAuthToken(tokenOf('ada'), { remember: false })
  fakeApi({ 'POST /auth/change-password': () => ({ token: tokenOf('ada', '2') }) })
  await authApi.changePassword('old', 'new', 'this browser')
  expect(getAuthToken()).toBe(tokenOf('ada', '2'))
  expect(Object.values(localStorage)).not.toContain(tokenOf('ada', '2'))
})

it('still saves signatures after the password was changed beside them', async () => {
  const user = { id: 'a'.repeat(24), contractSignaturesEnabled: true }
  const signatures = { version: 0, operationEpoch: 1, entries: [] }
  setAuthToken(tokenOf(user.id))
  const sent = fakeApi({
    'GET /auth/profile': () => ({ user }),
    'POST /auth/change-password': () => ({ token: tokenOf(user.id, '2') }),
    'GET /users/me/contract-signatures': () => signatures,
    'POST /users/me/contract-signatures/entries': () => signatures,
  })
  // Counts the reads of the signature list. Saving an entry uses a path that ends in "/entries",
  // so it is not counted.
  const countReads = () => sent.filter(({ path }) => path.endsWith('/contract-signatures')).length
  render(
    <InSession>
      <PasswordCard />
      <SavedSignaturesSection user={user} />
    </InSession>,
  )
  await screen.findByText('Add signature or initials')
  type('Current password', 'Current123456')
  type('New password', 'Another123456')
  type('Confirm new password', 'Another123456')
  // The submit event bubbles from the input up to its form, so any field inside the form will do.
  fireEvent.submit(screen.getByLabelText('Current password'))
  // The first read belongs to the opening of the section and the second follows the password
  // change. Waiting for it makes sure that the signature below is added after the section has
  // caught up with the new token.
  await waitFor(() => expect(countReads()).toBe(2))

  fireEvent.click(await screen.findByText('Add signature or initials'))
  type('Name', 'Work')
  type('Type your signature', 'Ada')
  fireEvent.submit(screen.getByLabelText('Name'))
  await waitFor(() => expect(sent.at(-1)?.path).toContain('/entries'))
})

// The sizes sit on both sides of the limit of 3,145,728 bytes. The WebP file is a single byte, so
// only its type can be the reason for its refusal.
it('takes a photo of exactly 3 MB, and no other kind', () => {
  const size = 3 * 1024 * 1024
  const photos = [
    { type: 'image/png', size },
    { type: 'image/png', size: size + 1 },
    { type: 'image/webp', size: 1 },
  ]
  expect(photos.map((photo) => checkPhoto(photo) === '')).toEqual([true, false, false])
})

it('lets only untouched fields follow a new account record, also during its own save', async () => {
  const [company, owner] = ['Company / Organization Name', 'Owner / Admin Name']
  let finishSave = () => {}
  // The save stays open until the test calls finishSave, which leaves room to type and to pass in
  // a new record meanwhile.
  const onSave = vi.fn(() => new Promise<object>((resolve) => (finishSave = () => resolve({}))))
  const form = (saved: object) => (
    <AccountSettingsSection
      canEdit
      onSave={onSave}
      account={{ id: '1', timezone: 'Europe/Berlin', ...saved }}
    />
  )
  const { rerender } = render(form({ company_name: 'Lumen', owner_name: 'Hana' }))
  type(company, ' Lumen Labs ')
  // The new record differs in both names. The company was edited, so it keeps the typed text with
  // its spaces, while the untouched owner takes over the new value.
  rerender(form({ company_name: 'Elsewhere', owner_name: 'Hana Sato' }))
  expect([valueOf(company), valueOf(owner)]).toEqual([' Lumen Labs ', 'Hana Sato'])

  fireEvent.click(screen.getByRole('checkbox'))
  fireEvent.submit(screen.getByLabelText(company))
  // The company goes out trimmed, and ticking the box sends the timezone together with its shared
  // flag. The owner name is absent because the user has not edited it.
  expect(onSave).toHaveBeenCalledWith({
    company_name: 'Lumen Labs',
    timezone: 'Europe/Berlin',
    timezoneShared: true,
  })
  // Typed after the save was sent, so this edit is not part of it. When the save ends, the company
  // shows the stored "Lumen Labs", but this text must remain.
  type(owner, 'Typed meanwhile')
  rerender(form({ company_name: 'Lumen Labs', owner_name: 'Hana Sato', timezoneShared: true }))
  await act(async () => finishSave())
  expect([valueOf(company), valueOf(owner)]).toEqual(['Lumen Labs', 'Typed meanwhile'])
})

it('shows and changes the address that the tour has stored, beside the one that signs in', () => {
  const onSave = vi.fn(async () => ({}))
  const account = { id: '1', owner_email: 'hana@example.com', contact_email: 'hello@example.com' }
  render(<AccountSettingsSection canEdit onSave={onSave} account={account} />)
  // The record has two addresses. The field shows the contact one and the sign-in address appears
  // as a sentence, yet an edit is sent under owner_email, as the last expectation fixes.
  expect(valueOf('Contact Email')).toBe('hello@example.com')
  expect(screen.getByText('The owner signs in with hana@example.com.')).not.toBeNull()
  type('Contact Email', 'team@example.com')
  fireEvent.submit(screen.getByLabelText('Contact Email'))
  expect(onSave).toHaveBeenCalledWith({ owner_email: 'team@example.com' })
})

it('shows a deletion that was accepted although its answer was lost', async () => {
  let pending = false
  fakeApi({
    'GET /auth/account-deletion-status': () => ({ pending }),
    'POST /auth/delete-account': () => ((pending = true), refusal(502)),
  })
  render(<DeleteAccountDialog brandName="Halvo" onClose={() => {}} />, { wrapper: WithQueries })
  type('Enter your password to confirm', 'secret')
  type('Type DELETE to confirm', 'DELETE')
  fireEvent.submit(screen.getByPlaceholderText('DELETE'))
  await screen.findByText('Deletion is in progress')
})

it('keeps all rooms unless they are chosen, and knows a room by its alias', () => {
  const slots = [
    { id: 'a', name: 'A', aliases: [] },
    { id: 'b', name: 'B', aliases: ['board'] },
  ]
  // Takes a member through both steps, from the raw record to the form, with the same two rooms on
  // offer.
  const formOf = (member: object) => fillTeamForm(readTeamMember(member), slots)
  // With all rooms retained, no list is sent at all. Once that is switched off, the same member
  // yields both ids explicitly.
  expect(toTeamValues(formOf({ all_rooms: true }))).not.toHaveProperty('roomIds')
  expect(toTeamValues({ ...formOf({ all_rooms: true }), retainAllRooms: false }).roomIds).toEqual(['a', 'b'])
  // The alias "board" resolves to room "b", and the stored role "moderator" appears in the form as
  // "cohost".
  expect(formOf({ role: 'moderator', room_ids: ['board'] })).toMatchObject({ role: 'cohost', roomIds: ['b'] })
})

it('sends only what was edited of a member, so that a role taken from them meanwhile stays away', async () => {
  const onSubmit = vi.fn<(values: object) => Promise<void>>(async () => {})
  const member = readTeamMember({ id: 'm', name: 'Sam', role: 'admin', room_ids: ['a'] })
  const slots = [{ id: 'a', name: 'A', aliases: [] }]
  render(
    <MemoryRouter>
      <TeamMemberDialog {...{ member, slots, onSubmit }} team={[member]} onClose={() => {}} />
    </MemoryRouter>,
    { wrapper: InSession },
  )
  type('Full Name', 'Sam Rivera')
  fireEvent.click(screen.getByRole('button', { name: 'Save Changes' }))
  await waitFor(() => expect(onSubmit).toHaveBeenCalledOnce())
  // Role and rooms are left out although the dialog knows them. Sending the loaded "admin" along
  // would give the role back if somebody had withdrawn it since.
  expect(onSubmit.mock.lastCall?.[0]).toEqual({ name: 'Sam Rivera' })
})

it('sends an invitation again under its key after a lost answer, though the team already lists the person', async () => {
  const sentKeys: string[] = []
  const onSubmit = vi.fn(async (_values: object, headers: KeyHeader) => {
    sentKeys.push(headers['Idempotency-Key'])
    // The first attempt fails the way fetch does when the connection breaks, so the sender cannot
    // tell whether the invitation arrived. The second attempt succeeds.
    if (sentKeys.length === 1) throw new TypeError('Failed to fetch')
  })
  const onClose = vi.fn()
  const dialogWith = (team: TeamMember[]) => (
    <MemoryRouter>
      <TeamMemberDialog
        {...{ team, onSubmit, onClose }}
        member={null}
        slots={[{ id: 'a', name: 'Board', aliases: [] }]}
      />
    </MemoryRouter>
  )
  const { rerender } = render(dialogWith([]), { wrapper: InSession })
  type('Email Address', 'sam@example.com')
  fireEvent.click(screen.getByLabelText('Board'))
  fireEvent.click(screen.getByRole('button', { name: 'Send Invitation' }))
  await screen.findByRole('alert')
  // The team now lists the invited address as pending, as it would if the first request had
  // arrived. The repeated send must still go out instead of being stopped as a duplicate.
  rerender(dialogWith([readTeamMember({ email: 'sam@example.com', status: 'pending' })]))
  fireEvent.click(screen.getByRole('button', { name: 'Send Invitation' }))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // Both attempts carried the same key, which lets a server recognise the second as a repetition
  // rather than a new invitation.
  expect(new Set(sentKeys).size).toBe(1)
})

it.each([
  ['expired', false],
  ['suspended', false],
  ['removed', true],
  ['cancelled', true],
])('invites the address of a member who is %s: %s', (status, isAllowed) => {
  // The typed address differs from the listed one in case and outer spaces. The refusals therefore
  // also show that addresses are compared without regard to either.
  const values = toTeamValues({ ...fillTeamForm(null, []), email: ' Sam@Example.com ', roomIds: ['a'] })
  expect(checkTeamValues(values, [readTeamMember({ email: 'SAM@example.com', status })]) === null).toBe(
    isAllowed,
  )
})

it('stays in the stage after an unusable answer, sends a code once, and closes an expired change', async () => {
  // Handed out in order, one for each verify request. The first names a next stage without the
  // details that it would need, and the second says that the challenge has expired.
  const answers = [{ success: true, stage: 'setup_totp' }, refusal(400, { code: 'MFA_CHALLENGE_EXPIRED' })]
  fakeApi({
    'GET /auth/mfa/settings': () => ({
      success: true,
      methods: { sms: { active: false }, totp: { active: true } },
    }),
    'POST /auth/mfa/settings/start': () => ({ success: true, challenge: 'c', stage: 'verify' }),
    'POST /auth/mfa/settings/verify': () => answers.shift() ?? null,
  })
  const { result } = renderHook(() => useMfaChange('1'), { wrapper: InSession })
  await waitFor(() => expect(result.current.query.data).toBeTruthy())
  const submit = async () => result.current.flow?.submitCode('123456')
  await act(() => result.current.start('set_totp'))
  // Two submits start together. If both were sent, the second would use up the expired answer and
  // close the flow; the flow still being at "verify" shows that one request went out.
  await act(() => Promise.all([submit(), submit()]))
  expect(result.current).toMatchObject({
    flow: { change: { stage: { at: 'verify' } } },
    message: { severity: 'error' },
  })
  // This submit receives the expired answer, which ends the flow but leaves a message that says
  // why.
  await act(submit)
  expect(result.current).toMatchObject({ flow: null, message: { text: expect.stringContaining('expired') } })
})

it('adds the first second factor with the password', async () => {
  // With neither method active there is no code to ask for, so the fake server offers the password
  // as the way to verify.
  const off = { sms: { active: false }, totp: { active: false } }
  const sent = fakeApi({
    'GET /auth/mfa/settings': () => ({ success: true, methods: off }),
    'POST /auth/mfa/settings/start': () => ({
      success: true,
      challenge: 'c',
      stage: 'verify',
      verifyMethods: ['password'],
    }),
    'POST /auth/mfa/settings/verify': () => ({ success: true, stage: 'setup_sms' }),
  })
  render(
    <InSession>
      <TwoFactorSettingsCard user={{ id: '1' }} />
    </InSession>,
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Add phone' }))
  const password = await screen.findByLabelText('Your password')
  fireEvent.change(password, { target: { value: 'secret' } })
  fireEvent.submit(password)
  // The phone field appears once the password was accepted and the answer moved the flow to the
  // "setup_sms" stage.
  await screen.findByLabelText('Mobile number')
  expect(sent.find(({ path }) => path.endsWith('/verify'))?.body).toEqual({
    challenge: 'c',
    method: 'password',
    password: 'secret',
  })
})

it('reads the user again after a change, for the banner that asks for a second factor', async () => {
  setAuthToken(tokenOf('1'))
  const methods = { sms: { active: false }, totp: { active: true } }
  const sent = fakeApi({
    'GET /auth/profile': () => ({ user: { id: '1' } }),
    'GET /auth/mfa/settings': () => ({ success: true, methods }),
    'POST /auth/mfa/settings/start': () => ({ success: true, challenge: 'c', stage: 'verify' }),
    'POST /auth/mfa/settings/verify': () => ({ success: true, stage: 'done', methods }),
  })
  const { result } = renderHook(() => useMfaChange('1'), { wrapper: InSession })
  await waitFor(() => expect(result.current.query.data).toBeTruthy())
  await act(() => result.current.start('remove_sms'))
  await act(async () => result.current.flow?.submitCode('123456'))
  // Looks at the last request on purpose: a read of the profile from before the change would not
  // satisfy this.
  expect(sent.at(-1)?.path).toBe('/auth/profile')
})
