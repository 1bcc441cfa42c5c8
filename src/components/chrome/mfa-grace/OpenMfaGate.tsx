import { useEffect, type ComponentType } from 'react'
import { createPortal } from 'react-dom'
import { useAuth } from '@/lib/session/AuthProvider'
import type { MfaEnrollmentGateProps } from './loadMfaEnrollmentGate'

export interface OpenMfaGateProps {
  Gate: ComponentType<MfaEnrollmentGateProps>
  onClose: () => void
  /** Runs when the page can be used again. */
  onGone: () => void
}

/** The gate over the whole document; the page under it can't be reached until it closes. */
export function OpenMfaGate({ Gate, onClose, onGone }: OpenMfaGateProps) {
  const { checkAppState, logout } = useAuth()

  useEffect(() => {
    const root = document.getElementById('root')
    root?.toggleAttribute('inert', true)
    return () => {
      root?.removeAttribute('inert')
      onGone()
    }
  }, [onGone])

  return createPortal(
    <Gate onVerified={() => void checkAppState()} onSignOut={() => void logout()} onClose={onClose} />,
    document.body,
  )
}
