/*
 * Holds the one sample meeting that seeded recordings show: its video, the measured facts about
 * it, the spoken lines and the chat. The times of lines and messages are offsets in milliseconds
 * from the start of the video, so the parts have to be changed together.
 */
import type { MediaFacts, SpokenLine } from '../recordingRecords'

/**
 * Twelve lines of five seconds fill 60 seconds, which fits the video's 60.013. Another line would
 * run past its end.
 */
const LINE_MS = 5_000

/** The video of the sample meeting: slides and three tiles, with a key frame each second. */
export const SAMPLE_VIDEO = new URL('sampleMeeting.webm', import.meta.url)

/** As `measureMedia` finds them. */
export const SAMPLE_FACTS: MediaFacts = {
  duration: 60.013,
  hasAudio: true,
  width: 960,
  height: 540,
  fps: 5,
  videoBitrateKbps: 134,
  audioBitrateKbps: 4,
}

/**
 * `as const` keeps each entry a pair, so that the destructuring below gets two strings.
 */
const SAID = [
  ['Hana Sato', 'This review covers the spring launch: onboarding, pricing and the date.'],
  ['Hana Sato', 'We want one plan that support, sales and design can stand behind.'],
  ['Marco Rossi', 'The new onboarding cut setup time from eleven minutes to four.'],
  ['Marco Rossi', 'Customers who finish onboarding invite three colleagues in their first week.'],
  ['Priya Nair', 'Does that hold for customers who start on a phone?'],
  ['Marco Rossi', 'I will split the onboarding numbers by device before Friday.'],
  ['Priya Nair', 'In the pricing test, annual plans won over monthly by almost two to one.'],
  ['Priya Nair', 'Small teams told us that simple pricing matters more than a discount.'],
  ['Hana Sato', 'Then we agreed to lead the pricing page with the annual plan.'],
  ['Priya Nair', 'I will rewrite the pricing page and share a draft with sales.'],
  ['Hana Sato', 'We decided to launch on the twelfth of March, with a live webinar.'],
  ['Hana Sato', 'Next week we rehearse the launch webinar together. Thanks, everybody.'],
] as const

/**
 * The position alone sets the time, with a pause of 300 ms after each line: the third line runs
 * from 10,000 to 14,700, the last from 55,000 to 59,700.
 */
export const SAMPLE_LINES: readonly SpokenLine[] = SAID.map(([speakerName, text], index) => ({
  speakerName,
  text,
  startMs: index * LINE_MS,
  endMs: (index + 1) * LINE_MS - 300,
}))

/**
 * Placed to suit the talk: the message at 16,000 comes just after the line about four minutes,
 * which ends at 14,700.
 */
export const SAMPLE_CHAT = [
  { senderName: 'Priya Nair', text: 'Slides are in the launch folder.', afterMs: 4_000 },
  { senderName: 'Tom Weber', text: 'Four minutes is a huge step 🎉', afterMs: 16_000 },
  { senderName: 'Marco Rossi', text: 'I can host the rehearsal on Tuesday.', afterMs: 56_000 },
]
