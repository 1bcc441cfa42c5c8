import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { getPageTone } from '@/components/loading/loaderTone'
import { HumanCheck, type HumanCheckState } from './HumanCheck'
import type { VerificationTheme } from './verificationService'
import type { VerifiedFetch } from './VerifiedFetch'

/** What a door gets to guard its requests; hand all of it to one `HumanVerificationWidget`. */
export interface HumanVerification extends HumanCheckState {
  readonly theme: VerificationTheme
  readonly slotRef: (slot: HTMLElement | null) => void
  /** Renders the check anew. */
  readonly retry: () => void
  /** Sends a request with a fresh token; fails with a `HumanVerificationError` that the widget words. */
  readonly fetch: VerifiedFetch
}

/**
 * The human check of one door. The action names the door: "login", "signup", "recovery", "mfa_send", … The theme is that
 * of the surface around the widget; without one it is the page's.
 */
export function useHumanVerification(
  action: string,
  theme: VerificationTheme = getPageTone(),
): HumanVerification {
  const check = useMemo(() => new HumanCheck(action, theme), [action, theme])
  const state = useSyncExternalStore(check.subscribe, check.get)
  useEffect(() => check.start(), [check])
  return { ...state, theme, slotRef: check.setSlot, retry: check.retry, fetch: check.fetch }
}
