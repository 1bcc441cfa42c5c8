import { type FaultQuestion, MEDIA_FAULTS_PATH, type MediaFault } from '@protocol/mediaSignaling'
import { requestJson } from '@/lib/api/requestJson'
import { wait } from '@/lib/async/wait'
import { MediaError } from '../mediaErrors'

/*
 * Tests ask the platform for faults, and this file plays those that happen in the page. The
 * platform first says whether there are any, so that normally nobody waits for an answer.
 */
let isArmed: Promise<boolean> | boolean = false

export function setFaultsArmed(armed: boolean) {
  isArmed = armed
}

/** Asks once, when the media network is loaded; later the platform tells by itself. */
export function askForFaults() {
  const asked = requestJson<{ isArmed?: boolean }>(MEDIA_FAULTS_PATH).then(
    (answer) => answer.isArmed === true,
    () => false,
  )
  isArmed = asked
}

/** The fault that is meant for what the page is about to do. */
export async function findFault(question: FaultQuestion): Promise<MediaFault | null> {
  if (!(await isArmed)) return null
  const { fault } = await requestJson<{ fault?: MediaFault | null }>(MEDIA_FAULTS_PATH, {
    method: 'POST',
    body: question,
  })
  return fault ?? null
}

/** Lets the operation fail, wait or hang, when a test wants that. */
export async function playFault(question: FaultQuestion): Promise<void> {
  const fault = await findFault(question)
  if (!fault) return
  if (fault.never) await new Promise(() => undefined)
  if (fault.delayMs) await wait(fault.delayMs)
  if (fault.code || fault.message)
    throw new MediaError(fault.code ?? 'UNEXPECTED_ERROR', fault.message ?? 'A test asked for this fault.')
}
