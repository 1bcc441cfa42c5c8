import { Suspense } from 'react'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { importSpare } from '@/lib/lazy/loadFailure'
import { DoorCard } from '../../frame/DoorCard'

const importDialog = () => import('../MfaChallengeDialog')
const importRecovery = () => import('../MfaRecoveryPanel')

const Dialog = lazyPage(async () => ({ default: (await importDialog()).MfaChallengeDialog }))
const Recovery = lazyPage(async () => ({ default: (await importRecovery()).MfaRecoveryPanel }))

/** Fetches the step while the platform still checks the password, so that it is there when it is needed. */
export function preloadSecondFactor(): void {
  importSpare(importDialog).catch(() => undefined)
}

const Coming = () => <DoorCard aria-busy className="min-h-80" />

/** The step that proves a second factor. It is loaded when somebody needs it: most sign-ins end before. */
export const SecondFactorStep = (props: React.ComponentProps<typeof Dialog>) => (
  <Suspense fallback={<Coming />}>
    <Dialog {...props} />
  </Suspense>
)

/** The way back in for somebody who lost their phone. */
export const SecondFactorRecovery = (props: React.ComponentProps<typeof Recovery>) => (
  <Suspense fallback={<Coming />}>
    <Recovery {...props} />
  </Suspense>
)
