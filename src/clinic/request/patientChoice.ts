/*
 * Speaks to the room over its socket for the patient: one function keeps asking whether this
 * person may decide, the other delivers the decision. Both take a missing connection as no answer
 * and try again later. The asking leaves its pace to askAgain and only supplies the pauses, while
 * the sending runs its own loop within a time window.
 */
import type { PatientChoice } from '@protocol/clinic'
import { askAgain } from '@/lib/async/askAgain'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/translate'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { sendWithAnswer } from '@/realtime/room/delivery/sendWithAnswer'

const ANSWER_MS = 5_000
const RECHECK_MS = 10_000
const LONGEST_BACK_OFF_MS = 3_000
const CHOICE_WINDOW_MS = 60_000
const RETRY_PAUSE_MS = 500

const CALL_CHANGED = text('The call has changed. Please reconnect and try again.')

const REFUSALS: ReadonlyMap<string | undefined, string> = new Map([
  ['doctor_returned', text('Your doctor is back. Please ask them about the specialist request.')],
  ['handoff_changed', text('This request has changed. Please check the call again.')],
  ['patient_not_present', CALL_CHANGED],
])

/** Keeps asking the room whether this person is the patient whom the doctor has confirmed. */
export function checkPatientEligibility(
  socket: RoomSocket,
  signal: AbortSignal,
  onAnswer: (isEligible: boolean) => void,
) {
  askAgain({
    signal,
    async ask() {
      const answer = socket.connected
        ? await sendWithAnswer(socket, 'telehealth:patient-eligibility', {}, ANSWER_MS)
        : null
      // Being offline gives null, and an answer without a true or false counts the same. Throwing
      // treats both as a failed attempt, so the caller is not told "not eligible" when the room
      // has merely not said.
      if (typeof answer?.eligible !== 'boolean') throw new Error('The room has not decided.')
      return answer.eligible
    },
    onAnswer(isEligible) {
      onAnswer(isEligible)
      return RECHECK_MS
    },
    // The pause doubles up to a cap: 1000 ms at one failure, 2000 at two, and 3000 from three on,
    // where 4000 would be due. The random part is applied after the cap, so the longest pause is
    // just under 3600 ms; it keeps many clients from asking in step.
    onFailure: (_, failures) => Math.min(LONGEST_BACK_OFF_MS, 500 * 2 ** failures) * (1 + Math.random() / 5),
  })
}

/**
 * Sends the patient's choice, each time with the same id, until the room answers. Returns why it
 * failed, as an English sentence; empty when it is done.
 */
export async function sendPatientChoice(
  socket: RoomSocket,
  choice: PatientChoice,
  handoffId: string,
  signal: AbortSignal,
): Promise<string> {
  const wish = { requestId: crypto.randomUUID(), handoffId }
  const endsAt = Date.now() + CHOICE_WINDOW_MS
  // The clock is checked after the attempt, so at least one is made. The loop also ends when wait
  // gives a falsy result, and both ends return CALL_CHANGED.
  do {
    const answer = socket.connected ? await sendWithAnswer(socket, choice, wish, ANSWER_MS) : null
    if (answer?.ok) return ''
    // Only a final refusal stops the loop early. No answer, a retryable one and
    // patient_not_present all lead to another attempt, so a patient missing from the room for a
    // moment has the rest of the window to be seen again.
    if (answer && !answer.retryable && answer.code !== 'patient_not_present')
      return REFUSALS.get(answer.code) ?? text('Something went wrong. Please try again.')
  } while (Date.now() < endsAt && (await wait(RETRY_PAUSE_MS, signal)))
  return CALL_CHANGED
}
