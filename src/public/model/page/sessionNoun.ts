import { text } from '@/lib/language/text'
import { fieldsOf, type EventLike } from '../eventFields'

/** Public pages are written for webinars. For a meeting, each sentence that says "webinar" has a form of its own. */
const MEETING_WORDING = new Map<string, string>([
  ['This webinar is live now!', text('This meeting is live now!')],
  ['Registered for this webinar?', text('Registered for this meeting?')],
  ['Webinar starts in', text('Meeting starts in')],
  ['Webinar goes live in', text('Meeting goes live in')],
  ['Join Webinar Now', text('Join Meeting Now')],
  ['The webinar is live!', text('The meeting is live!')],
  ['Back to webinar access', text('Back to meeting access')],
  ['Register to join this webinar', text('Register to join this meeting')],
  ["That link doesn't open this webinar", text("That link doesn't open this meeting")],
  ['This webinar has ended', text('This meeting has ended')],
  ['This webinar has ended.', text('This meeting has ended.')],
  [
    'This webinar has ended. Register below to access the replay.',
    text('This meeting has ended. Register below to access the replay.'),
  ],
  [
    'This webinar has ended. Register below and check this page for replay updates.',
    text('This meeting has ended. Register below and check this page for replay updates.'),
  ],
  [
    'This webinar has ended. Registered attendees can watch the replay: use the email you registered with.',
    text(
      'This meeting has ended. Registered attendees can watch the replay: use the email you registered with.',
    ),
  ],
  [
    'This webinar has ended. The replay is being prepared. Registered attendees can check this page for updates.',
    text(
      'This meeting has ended. The replay is being prepared. Registered attendees can check this page for updates.',
    ),
  ],
  [
    'This webinar has ended. Watch the replay below.',
    text('This meeting has ended. Watch the replay below.'),
  ],
  [
    'This webinar has ended. The replay is being prepared. Check this page for updates.',
    text('This meeting has ended. The replay is being prepared. Check this page for updates.'),
  ],
  ['The replay opens once the webinar has ended.', text('The replay opens once the meeting has ended.')],
  [
    'The replay for this webinar is not available yet.',
    text('The replay for this meeting is not available yet.'),
  ],
])

/** Whether the host's session is a meeting, so that its pages call it one. */
export const isMeetingNoun = (event: EventLike): boolean => fieldsOf(event).session_noun === 'meeting'

/** The meeting's form of a webinar sentence; a sentence without one stays. */
export const sessionNounText = (sentence: string): string => MEETING_WORDING.get(sentence) ?? sentence
