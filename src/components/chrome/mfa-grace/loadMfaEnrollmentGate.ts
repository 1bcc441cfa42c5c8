import type { ComponentType } from 'react'
import type { MfaEnrollmentGateProps } from '@/auth/second-factor/MfaEnrollmentGate'

export type { MfaEnrollmentGateProps } from '@/auth/second-factor/MfaEnrollmentGate'

/** Fetches the phone verification gate, a screen of the doors; a failed attempt can be repeated. */
export async function loadMfaEnrollmentGate(): Promise<ComponentType<MfaEnrollmentGateProps>> {
  return (await import('@/auth/second-factor/MfaEnrollmentGate')).MfaEnrollmentGate
}
