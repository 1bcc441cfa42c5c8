import { useEffect, useRef } from 'react'
import type { ContractRecipientView } from '@protocol/contracts/records'
import { loadedCopyOf, type SigningState } from '../session/signingState'

const REDIRECT_AFTER_MS = 2500

export interface SignerRedirect {
  href: string
  host: string
  target: 'same' | 'new'
}

/** Where a sender leads signers afterwards; null unless it is a secure address without credentials. */
export function parseSignerRedirect(redirect: ContractRecipientView['redirect']): SignerRedirect | null {
  if (!redirect || !URL.canParse(redirect.url)) return null
  const { protocol, href, host, username, password } = new URL(redirect.url)
  if (protocol !== 'https:' || !host || username || password) return null
  return { href, host, target: redirect.target === 'new' ? 'new' : 'same' }
}

/** The redirect of a signed copy. Somebody who has just signed is taken there; for all others it stays a link. */
export function useSignerRedirect(state: SigningState): SignerRedirect | null {
  const redirect = state.isSigned ? parseSignerRedirect(loadedCopyOf(state)?.view.redirect) : null
  const opensByItself = state.hasSignedHere && !state.dialogKey
  const { href, target } = (opensByItself && redirect) || {}
  const wasOpened = useRef(false)
  useEffect(() => {
    if (!href || wasOpened.current) return undefined
    if (target === 'new') {
      wasOpened.current = true
      window.open(href, '_blank', 'noopener,noreferrer')
      return undefined
    }
    const link = Object.assign(document.createElement('a'), { href, rel: 'noreferrer' })
    const timer = setTimeout(() => link.click(), REDIRECT_AFTER_MS)
    return () => clearTimeout(timer)
  }, [href, target])
  return redirect
}
