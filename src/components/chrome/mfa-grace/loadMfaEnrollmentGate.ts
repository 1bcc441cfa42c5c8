import type { ComponentProps } from 'react'

/** Fetches the phone verification gate, a screen of the doors; a failed attempt can be repeated. */
export async function loadMfaEnrollmentGate() {
  return (await import('@/auth/second-factor/MfaEnrollmentGate')).MfaEnrollmentGate
}

export type MfaEnrollmentGateProps = ComponentProps<Awaited<ReturnType<typeof loadMfaEnrollmentGate>>>
