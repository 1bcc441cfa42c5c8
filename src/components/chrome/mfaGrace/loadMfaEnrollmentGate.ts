import type { ComponentType } from 'react'

export interface MfaEnrollmentGateProps {
  onVerified: () => void
  onSignOut: () => void
  onClose?: () => void
}

type GateModule = Record<'MfaEnrollmentGate', ComponentType<MfaEnrollmentGateProps>>

// The gate is a screen of the doors, which stand above this folder: it is found when someone opens it.
const gates = import.meta.glob<GateModule>('/src/auth/**/MfaEnrollmentGate.tsx')

/** Fetches the phone verification gate; a failed attempt can be repeated. */
export async function loadMfaEnrollmentGate(): Promise<ComponentType<MfaEnrollmentGateProps>> {
  const [load] = Object.values(gates)
  if (!load) throw new Error('This build has no phone verification gate')
  return (await load()).MfaEnrollmentGate
}
