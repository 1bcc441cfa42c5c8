import type { FormState } from '@/components/forms/useForm'
import { logger } from '@/lib/logging/logger'
import { keepSignIn, type SignIn } from './keepSignIn'
import { leaveDoor } from './leaveDoor'

interface Arrival {
  /** Shows `storageBlocked` if the browser can't keep the session. */
  readonly form: FormState
  readonly storageBlocked: string
  readonly page: 'SignUp' | 'AcceptInvite'
  /** Where to go; the first path of this site wins. */
  readonly paths: readonly unknown[]
}

/** Takes a new session into the application. False when the browser keeps nothing, and the form says so. */
export async function enterWithSignIn(
  signIn: SignIn,
  { form, storageBlocked, page, paths }: Arrival,
): Promise<boolean> {
  const kept = await keepSignIn(signIn)
  if (kept === 'lost') {
    form.report({ message: storageBlocked })
    return false
  }
  if (kept === 'unconfirmed') {
    logger.warn(
      `[${page}] Durable remember-cookie verification failed; continuing with the stored current-tab session`,
    )
  }
  await leaveDoor(...paths)
  return true
}
