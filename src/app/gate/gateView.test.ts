/*
 * Checks which screen decideGateView picks for an address and what is known about the visitor. The
 * helper classifies the address with classifyRoutePath, starts from a signed-out visitor for whom
 * nothing is loading or wrong, and lets a case override single facts. The `show` part of the
 * answer alone is compared, so the status that travels with an account deletion plays no role
 * here.
 */
import { describe, expect, it } from 'vitest'
import { classifyRoutePath } from './classifyRoutePath'
import { decideGateView, type GateFacts } from './gateView'

const SIGNED_IN = { isAuthenticated: true, user: { id: 'u1' } } as const

/**
 * The facts are spread last, so a case can replace the route too. The agency test relies on that,
 * because the route built here is that of a site that isn't an agency's.
 */
function viewOn(pathname: string, facts: Partial<GateFacts> = {}): string {
  return decideGateView({
    pathname,
    route: classifyRoutePath(pathname),
    user: null,
    isAuthenticated: false,
    isLoadingAuth: false,
    authError: null,
    deletionNotice: null,
    isWaiting: false,
    isBrandPending: false,
    ...facts,
  }).show
}

const error = (type: 'signed_out' | 'session_ended' | 'account_changed'): Partial<GateFacts> => ({
  authError: { type },
})
const refusal = (type: 'mfa_required' | 'profile_unavailable'): Partial<GateFacts> => ({
  authError: { type, message: '' },
})

describe('the route gate', () => {
  // The rows pin the order of the rules as well as their results. /Login is public, yet with
  // isBrandPending it shows 'loading', because that rule comes before the one that opens public
  // pages.
  it.each<[string, Partial<GateFacts>, string]>([
    ['/Dashboard', {}, 'sign-in'],
    ['/Dashboard', SIGNED_IN, 'page'],
    ['/Dashboard', { isLoadingAuth: true }, 'loading'],
    ['/myroom', { isLoadingAuth: true }, 'page'],
    ['/Dashboard', refusal('mfa_required'), 'mfa-enrollment'],
    ['/myroom', refusal('mfa_required'), 'page'],
    ['/Dashboard', refusal('profile_unavailable'), 'profile-unavailable'],
    ['/Dashboard', { ...SIGNED_IN, ...error('account_changed') }, 'account-changed'],
    ['/Dashboard', { ...SIGNED_IN, ...error('account_changed'), isWaiting: true }, 'page'],
    ['/myroom', { ...SIGNED_IN, ...error('account_changed') }, 'page'],
    ['/', { isBrandPending: true }, 'loading'],
    ['/Login', { isBrandPending: true }, 'loading'],
  ])('on %s with %o shows %s', (pathname, facts, expected) => {
    expect(viewOn(pathname, facts)).toBe(expected)
  })

  it('waits at the root of an agency’s own site until it knows who comes: visitors see its offers', () => {
    const route = classifyRoutePath('/', true)
    // The root counts as public here, but that rule is skipped while isLoadingAuth is set, so the
    // result falls through to 'loading'. Once the check is done, the same route opens without a
    // user.
    expect(viewOn('/', { route, isLoadingAuth: true })).toBe('loading')
    expect(viewOn('/', { route })).toBe('page')
  })

  it('covers no door with a session screen: whoever was signed out needs them most', () => {
    for (const door of ['/login', '/SignUp', '/ForgotPassword', '/ResetPassword', '/invite/abc']) {
      expect(viewOn(door, error('signed_out'))).toBe('page')
      expect(viewOn(door, error('session_ended'))).toBe('page')
    }
    expect(viewOn('/Dashboard', error('signed_out'))).toBe('signed-out')
    // Being public does not make a page a door: /myroom opens for strangers, but still gets the
    // session screen.
    expect(viewOn('/myroom', error('session_ended'))).toBe('session-ended')
  })

  it('tells of a running account deletion: at once where it was just announced, else on members’ pages', () => {
    const deleting = { isAuthenticated: true, user: { id: 'u1', deletionPending: true } }
    expect(viewOn('/Dashboard', deleting)).toBe('account-deletion')
    expect(viewOn('/myroom', deleting)).toBe('page')
    // A notice with `pending` or `completed` covers public pages as well, while the user's own
    // deletionPending counts only on the others. The empty notice below announces nothing, so the
    // page stays.
    expect(viewOn('/myroom', { ...SIGNED_IN, deletionNotice: { pending: true } })).toBe('account-deletion')
    expect(viewOn('/Dashboard', { ...SIGNED_IN, deletionNotice: {} })).toBe('page')
  })
})
