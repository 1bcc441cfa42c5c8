import { text } from '@/lib/language/text'
import { fieldsOf, type EventLike } from '../eventFields'

/** Public pages are written for webinars. A meeting's pages say these sentences in place of theirs. */
const MEETING_SENTENCES = [
  text('This meeting is live now!'),
  text('Registered for this meeting?'),
  text('Meeting starts in'),
  text('Meeting goes live in'),
  text('Join Meeting Now'),
  text('The meeting is live!'),
  text('Back to meeting access'),
  text('Register to join this meeting'),
  text('Register for this meeting'),
  text("That link doesn't open this meeting"),
  text('This meeting has ended'),
  text('This meeting has ended.'),
  text('This meeting has ended. Register below to access the replay.'),
  text('This meeting has ended. Register below and check this page for replay updates.'),
  text(
    'This meeting has ended. Registered attendees can watch the replay: use the email you registered with.',
  ),
  text(
    'This meeting has ended. The replay is being prepared. Registered attendees can check this page for updates.',
  ),
  text('This meeting has ended. Watch the replay below.'),
  text('This meeting has ended. The replay is being prepared. Check this page for updates.'),
  text('The replay opens once the meeting has ended.'),
  text('The replay for this meeting is not available yet.'),
  text('Keep this page open. We’ll take you to the meeting when it goes live.'),
  text('The meeting is live  -  click above to join.'),
  text('The meeting is live now  -  click below to join.'),
  text('The meeting is live now. Your personal join link comes to your inbox.'),
  text('The meeting is live now. Use your personal join link, or tap below to email it to yourself.'),
  text('The meeting is live now. Use the link from your host, or tap below to email it to yourself.'),
  text(
    'Automatic confirmation emails are off. Ask your host for your join link, or come back here when the meeting starts.',
  ),
  text("We've emailed your join link. You can also join from this page when the meeting starts."),
  text(
    "You're registered. No automatic confirmation email was sent. Add this to your calendar to keep your link, or come back here when the meeting starts.",
  ),
  text(
    "You're registered. Add this to your calendar to keep your link, or come back here when the meeting starts.",
  ),
  text("You're registered. Check back here when the meeting starts, or use the join link from your host."),
]

const MEETING_WORDING = new Map(
  MEETING_SENTENCES.map((sentence) => [
    sentence.replace('meeting', 'webinar').replace('Meeting', 'Webinar'),
    sentence,
  ]),
)

/** Whether the host's session is a meeting, so that its pages call it one. */
export const isMeetingNoun = (event: EventLike): boolean => fieldsOf(event).session_noun === 'meeting'

/** The meeting's form of a webinar sentence; a sentence without one stays. */
export const sessionNounText = (sentence: string): string => MEETING_WORDING.get(sentence) ?? sentence
