/*
 * Talks to the server about a webinar's speakers: loads the list, adds one and removes one.
 * Answers are untyped, so each speaker passes through readSpeaker before it leaves this module.
 * Loading and adding throw errors whose messages come from SPEAKER_ERRORS and can be shown as they
 * are, while removing reports failure as false.
 */
import { idText, listOf, recordOf, textOf } from '@protocol/fields'
import { statusOf } from '@/lib/api/ApiError'
import { webinarSpeakersRequest } from '@/lib/api/resources/webinarSpeakersRequest'
import { text } from '@/lib/language/translate'

export interface WebinarSpeaker {
  id: string
  name: string
  email: string
  /** Their personal way onto the stage. */
  link: string
}

export const SPEAKER_ERRORS = {
  details: text('Add the speaker’s name and a valid email.'),
  not_host: text('Only the webinar’s host or a co-host can invite speakers.'),
  save: text('Couldn’t save the speaker. Try again.'),
  load: text('Couldn’t load this webinar’s speakers.'),
}

function readSpeaker(value: unknown): WebinarSpeaker {
  // Reads each field by itself from an unknown value, so callers get a WebinarSpeaker and never
  // the raw answer.
  const { id, name, email, link } = recordOf(value)
  return { id: idText(id), name: textOf(name), email: textOf(email), link: textOf(link) }
}

/** Throws an error whose message is for people. */
export async function loadSpeakers(webinarId: string, signal: AbortSignal): Promise<WebinarSpeaker[]> {
  const answer = await webinarSpeakersRequest([webinarId], { signal }).catch((cause: unknown) => {
    // Only a 403 is told apart, since it means that this person may not see the list. The original
    // error stays attached as the cause.
    throw new Error(statusOf(cause) === 403 ? SPEAKER_ERRORS.not_host : SPEAKER_ERRORS.load, { cause })
  })
  return listOf(answer.speakers).map(readSpeaker)
}

/** `existed`: the address was a speaker's already. Throws an error whose message is for people. */
export async function addSpeaker(webinarId: string, body: Pick<WebinarSpeaker, 'name' | 'email'>) {
  const answer = await webinarSpeakersRequest([webinarId], { method: 'POST', body }).catch(
    (cause: unknown) => {
      // Maps a status to its sentence: 400 blames the details typed, 403 the missing right, and
      // any other, such as 500, falls back to the general save error.
      const refusals: Record<number, string> = { 400: SPEAKER_ERRORS.details, 403: SPEAKER_ERRORS.not_host }
      throw new Error(refusals[statusOf(cause)] ?? SPEAKER_ERRORS.save, { cause })
    },
  )
  // A request that succeeds without returning a speaker counts as a failed save, since there would
  // be no link to show.
  if (!answer.speaker) throw new Error(SPEAKER_ERRORS.save)
  // Anything but a literal true, a missing field included, counts as a new speaker.
  return { speaker: readSpeaker(answer.speaker), existed: answer.existed === true }
}

/** Returns whether the speaker's link is dead now. */
export const removeSpeaker = (webinarId: string, { id }: WebinarSpeaker): Promise<boolean> =>
  webinarSpeakersRequest([webinarId, id], { method: 'DELETE' }).then(
    () => true,
    () => false,
  )
