import { renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { AuthSnapshot } from '@/lib/session/authSession'
import { clearAuthStore, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, tokenOf } from '@/lib/testing/fakeApi'
import { useContractsAccount } from './useContractsAccount'

const [ADA, BOB] = ['a'.repeat(24), 'b'.repeat(24)]
let auth: AuthSnapshot
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => auth }))

const shown = (id: string, authError: AuthSnapshot['authError'] = null): AuthSnapshot => ({
  user: { id },
  isAuthenticated: true,
  isLoadingAuth: false,
  authError,
})

it('keeps a contract that is being edited while its user signs in again, and sends it with their new session', async () => {
  const sent = fakeApi({ '*': () => ({ items: [], nextCursor: null }) })
  setAuthToken(tokenOf(ADA))
  auth = shown(ADA)
  const { result, rerender } = renderHook(useContractsAccount)
  const opened = result.current
  const read = () => opened?.manager.listFolders().catch(() => null)

  clearAuthStore()
  auth = shown(ADA, { type: 'sign_in_again' })
  rerender()
  await read()
  setAuthToken(tokenOf(BOB))
  auth = shown(ADA, { type: 'account_changed' })
  rerender()
  await read()
  expect(sent, 'nothing is asked for meanwhile').toEqual([])

  setAuthToken(tokenOf(ADA, '2'))
  auth = shown(ADA)
  rerender()
  expect(result.current).toBe(opened)
  await read()
  expect(sent[0]?.headers.get('Authorization')).toBe(`Bearer ${tokenOf(ADA, '2')}`)

  auth = shown(BOB)
  rerender()
  expect(result.current?.scope).not.toBe(opened?.scope)
})
