/*
 * Checks the scripts that take a secret out of a link when the page opens. Each cleans the address
 * and may leave a reader on the window that gives its value once. The helper open sets the
 * address, loads the script afresh and returns the address it left behind, so the reader is called
 * after it. The tests share one window, which is why the readers are deleted before each.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'

type Reader = (() => unknown) | undefined

interface TestPage {
  happyDOM: { setURL: (url: string) => void }
  __takePasswordResetToken?: Reader
  __takeMfaRecoveryLink?: Reader
  __takeContractSignerLink?: Reader
}

const page = window as unknown as TestPage

/**
 * Functions put the import off until open has set the address.
 */
const SCRIPTS = {
  takeResetLink: () => import('./takeResetLink'),
  takeRecoveryLink: () => import('./takeRecoveryLink'),
  takeSigningLink: () => import('./takeSigningLink'),
}

async function open(path: string, script: keyof typeof SCRIPTS) {
  page.happyDOM.setURL(`https://app.example.com${path}`)
  vi.resetModules()
  await SCRIPTS[script]()
  return location.pathname + location.search + location.hash
}

beforeEach(() => {
  delete page.__takePasswordResetToken
  delete page.__takeMfaRecoveryLink
  delete page.__takeContractSignerLink
  // The marks cannot be taken back, by design; each script sets its own only once in a document's life.
  vi.spyOn(Object, 'defineProperty').mockImplementation((target, name, descriptor) => {
    // Reflect.defineProperty is a function of its own, so the mock doesn't call itself.
    // configurable comes last and overrides the script's descriptor, so that a later test can
    // define the same name again.
    Reflect.defineProperty(target as object, name, { ...descriptor, configurable: true })
    return target
  })
})

describe('a password-reset link', () => {
  // Four characters ten times and three more make 43. One of the rows below adds an x, and the 44
  // are refused.
  const token = 'a-_Z'.repeat(10) + 'xyz'

  it('gives its token once and leaves the address', async () => {
    expect(await open(`/ResetPassword/?lang=es#token=${token}`, 'takeResetLink')).toBe(
      '/ResetPassword/?lang=es&link=1',
    )
    // The reader removes itself from the window when it is called, so the test keeps a reference
    // to see what a second call gives.
    const read = page.__takePasswordResetToken
    expect(read?.()).toBe(token)
    expect(page.__takePasswordResetToken).toBeUndefined()
    expect(read?.()).toBeUndefined()
  })

  // The address gets link=1 as soon as it carried a token, even a doubled or overlong one. Without
  // a token nothing is added. No row leaves a reader.
  it.each([
    [`#token=${token}&token=${token}`, '/resetpassword?link=1'],
    [`#token=${token}x`, '/resetpassword?link=1'],
    ['#other=1', '/resetpassword'],
    ['', '/resetpassword'],
  ])('cannot be used as %s', async (fragment, cleaned) => {
    expect(await open(`/resetpassword${fragment}`, 'takeResetLink')).toBe(cleaned)
    expect(page.__takePasswordResetToken).toBeUndefined()
  })
})

describe('a recovery link', () => {
  const token = 't'.repeat(20)
  const none = { action: '', token: '', valid: false }

  // Unlike a reset link, a refused recovery link still gets a reader, which answers with the empty
  // result. A doubled action is cut to its first value and refused, a token in the query is
  // dropped and not used, and an unknown action disappears from the address.
  it.each([
    [`?action=confirm#token=${token}`, '?action=confirm', { action: 'confirm', token, valid: true }],
    [`?action=confirm&action=cancel#token=${token}`, '?action=confirm', none],
    [`?action=cancel&token=${token}`, '?action=cancel', none],
    [`?action=steal#token=${token}`, '', none],
    ['?action=confirm#token=short', '?action=confirm', none],
  ])('%s is cleaned to %s', async (link, query, expected) => {
    expect(await open(`/mfa/recovery${link}`, 'takeRecoveryLink')).toBe(`/mfa/recovery${query}`)
    const read = page.__takeMfaRecoveryLink
    expect(read?.()).toEqual(expected)
    expect(read?.()).toEqual(none)
    expect(page.__takeMfaRecoveryLink).toBeUndefined()
  })
})

describe('a signing link', () => {
  const copyId = '0123456789abcdef01234567'
  // The token repeats the 24 characters of the copy's id, then a dot and 64 more: 89 in all.
  const token = `${copyId}.${'ab'.repeat(32)}`
  const none = { copyId: '', token: '', valid: false }

  // A link without a token asks to reopen, and _hv in the query doesn't change that. Another
  // parameter spoils the link even beside a good token, and so does an id in capitals, though its
  // path stays as it was.
  it.each([
    [`/${copyId}#${token}`, `/${copyId}`, { copyId, token, valid: true }],
    [`/${copyId}`, `/${copyId}`, { copyId, token: '', valid: false, reopen: true }],
    [`/${copyId}?_hv=17`, `/${copyId}`, { copyId, token: '', valid: false, reopen: true }],
    [`/${copyId}?a=1`, `/${copyId}`, none],
    [`/${copyId}?a=1#${token}`, `/${copyId}`, none],
    [`/${copyId.toUpperCase()}#${token}`, `/${copyId.toUpperCase()}`, none],
  ])('%s is cleaned to %s', async (link, path, expected) => {
    expect(await open(`/contracts/v1/sign${link}`, 'takeSigningLink')).toBe(`/contracts/v1/sign${path}`)
    expect(page.__takeContractSignerLink?.()).toEqual(expected)
  })
})
