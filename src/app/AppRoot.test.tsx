/*
 * Opens addresses with mocked pages and checks which one AppRoot shows, in a window of its own and
 * in a frame.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'

vi.mock('./MainDocument', () => ({ MainDocument: () => <h1>main</h1> }))
vi.mock('@/pages.config', () => {
  const named = (name: string) => () => <h1>{name}</h1>
  return {
    DOCUMENT_PAGES: { ContractSignerV1: named('signing'), MfaRecoveryAction: named('recovery') },
    FramedPage: named('in a tab of its own'),
  }
})

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  // AppRoot picks its document while its module loads. Without a reset, the second address would
  // still get the first one's document.
  vi.resetModules()
})

async function open(address: string): Promise<string> {
  window.history.replaceState(null, '', address)
  const { AppRoot } = await import('./AppRoot')
  render(<AppRoot />)
  return screen.getByRole('heading').textContent
}

it.each([
  ['/contracts/v1/sign/5', 'signing'],
  ['/mfa/recovery', 'recovery'],
])('%s opens by its link, and never on a stage, where something else could cover it', async (path, shown) => {
  expect(await open(path)).toBe(shown)
  cleanup()
  // In a top window, `parent` is the window itself, so another object looks like a frame.
  vi.spyOn(window, 'parent', 'get').mockReturnValue({} as Window)
  expect(await open(path)).toBe('in a tab of its own')
})
