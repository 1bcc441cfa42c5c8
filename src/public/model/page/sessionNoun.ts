/*
 * Works out what an event's pages call its session and swaps whole webinar sentences for the
 * matching meeting or live stream ones. When the module loads, each listed sentence is turned back
 * into its webinar form, which becomes the key it is found under. Pages get the noun from
 * sessionNounOf and hand it to wordingFor, which returns a function that looks sentences up.
 * Nothing is replaced inside a sentence at that point: either the whole text matches a key, or it
 * comes back as it was. Whoever rewords a webinar sentence must therefore reword its counterparts
 * in these lists as well.
 */
import { normalizeSessionTypeKey } from '@protocol/roles'
import { text } from '@/lib/language/text'
import { fieldsOf, firstFilledField, type EventLike } from '../eventFields'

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
  text('This meeting was cancelled'),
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
  text("We've emailed your join link. If you can't find it, come back here when the meeting starts."),
  text(
    "You're registered. No automatic confirmation email was sent. Come back here when the meeting starts to get your join link.",
  ),
  text("You're registered. Come back here when the meeting starts to get your join link."),
  text("You're registered. Check back here when the meeting starts, or use the join link from your host."),
  text(
    "The host wasn't able to approve your registration for this meeting. If you think this is a mistake, please contact the host.",
  ),
  text(
    'Your registration for this meeting was cancelled. If you think this is a mistake, please contact the host.',
  ),
  text(
    'This meeting is full, but your place on the waitlist is saved. One moment while we show you where it stands.',
  ),
  text("You're already in this meeting"),
  text('This meeting is for registered guests'),
  text('{count} not approved: the meeting is full'),
  text('{count} not registered: the meeting is full'),
]

/** The same for live streams, which are "on" where a webinar is "live". */
const LIVE_STREAM_SENTENCES = [
  text('This live stream is on now!'),
  text('Registered for this live stream?'),
  text('Live stream starts in'),
  text('Live stream goes live in'),
  text('Join Live Stream Now'),
  text('The live stream is on!'),
  text('Back to live stream access'),
  text('Register to join this live stream'),
  text('Register for this live stream'),
  text("That link doesn't open this live stream"),
  text('This live stream is full'),
  text('Registration is required to watch this live stream.'),
  text('You cannot join this live stream'),
  text('This live stream was cancelled'),
  text('We could not find this live stream'),
  text('This live stream has ended'),
  text('This live stream has ended.'),
  text('This live stream has ended. Register below to access the replay.'),
  text('This live stream has ended. Register below and check this page for replay updates.'),
  text(
    'This live stream has ended. Registered attendees can watch the replay: use the email you registered with.',
  ),
  text(
    'This live stream has ended. The replay is being prepared. Registered attendees can check this page for updates.',
  ),
  text('This live stream has ended. Watch the replay below.'),
  text('This live stream has ended. The replay is being prepared. Check this page for updates.'),
  text('The replay opens once the live stream has ended.'),
  text('The replay for this live stream is not available yet.'),
  text('Keep this page open. We’ll take you to the live stream when it goes live.'),
  text('The live stream is on  -  click above to join.'),
  text('The live stream is on now  -  click below to join.'),
  text('The live stream is on now. Your personal join link comes to your inbox.'),
  text('The live stream is on now. Use your personal join link, or tap below to email it to yourself.'),
  text('The live stream is on now. Use the link from your host, or tap below to email it to yourself.'),
  text(
    'Automatic confirmation emails are off. Ask your host for your join link, or come back here when the live stream starts.',
  ),
  text("We've emailed your join link. If you can't find it, come back here when the live stream starts."),
  text(
    "You're registered. No automatic confirmation email was sent. Come back here when the live stream starts to get your join link.",
  ),
  text("You're registered. Come back here when the live stream starts to get your join link."),
  text(
    "You're registered. Check back here when the live stream starts, or use the join link from your host.",
  ),
  text(
    "The host wasn't able to approve your registration for this live stream. If you think this is a mistake, please contact the host.",
  ),
  text(
    'Your registration for this live stream was cancelled. If you think this is a mistake, please contact the host.',
  ),
  text(
    'This live stream is full, but your place on the waitlist is saved. One moment while we show you where it stands.',
  ),
  text("You're already in this live stream"),
  text('This live stream is for registered guests'),
  text('{count} not approved: the live stream is full'),
  text('{count} not registered: the live stream is full'),
  text('Live stream ended'),
  text('The host has ended this live stream.'),
]

/**
 * Rebuilds the webinar sentence that a listed one stands in for. The patterns have no g flag, so
 * each replaces just its first match; a sentence that named its session twice in the same case
 * would keep the second noun in its key. Small and capital letters are handled apart so that the
 * capital survives, and [Ss] covers both "Live stream starts in" and "Join Live Stream Now". For
 * example, "The live stream is on!" becomes "The webinar is on!" and then "The webinar is live!".
 */
const asWebinar = (sentence: string) =>
  sentence
    .replace(/meeting|live stream/, 'webinar')
    .replace(/Meeting|Live [Ss]tream/, 'Webinar')
    .replace(' is on', ' is live')

/**
 * The key must equal the page's sentence character for character, down to the curly apostrophe in
 * "We’ll" and the double spaces around the dash before "click above to join". If they differ, no
 * error is raised and visitors simply read the webinar wording. Should two entries lead to the
 * same webinar sentence, the later one wins, because a Map keeps the last value set for a key.
 */
const byWebinarSentence = (sentences: readonly string[]) =>
  new Map(sentences.map((sentence) => [asWebinar(sentence), sentence]))

/**
 * The empty map gives webinars an entry like the other nouns, so the lookup needs no special case:
 * nothing is found in it and each sentence falls back to itself.
 */
const WORDINGS = {
  meeting: byWebinarSentence(MEETING_SENTENCES),
  'live stream': byWebinarSentence(LIVE_STREAM_SENTENCES),
  webinar: new Map<string, string>(),
}

/**
 * Follows the keys of WORDINGS: a noun added there joins the type, but sessionNounOf also needs a
 * branch that returns it.
 */
export type SessionNoun = keyof typeof WORDINGS

/**
 * Compared by strict equality with what normalizeSessionTypeKey returns, so an entry has an effect
 * only if it is spelled the way that function writes it.
 */
const LIVE_STREAM_TYPES = ['live_stream', 'livestream', 'stream']

/** Whether a type, in any of its spellings, is that of a live stream. */
export const isLiveStreamType = (type: unknown): boolean =>
  LIVE_STREAM_TYPES.includes(normalizeSessionTypeKey(type))

/** Whether the host's session is a meeting, so that its pages call it one. */
export const isMeetingNoun = (event: EventLike): boolean => fieldsOf(event).session_noun === 'meeting'

/** What the pages of an event call it. */
export function sessionNounOf(event: EventLike): SessionNoun {
  // The noun is checked before the type, so an event with session_noun "meeting" and session_type
  // "live_stream" is called a meeting. Whatever is neither of the two counts as a webinar.
  if (isMeetingNoun(event)) return 'meeting'
  return isLiveStreamType(firstFilledField(fieldsOf(event), 'session_type', 'sessionType'))
    ? 'live stream'
    : 'webinar'
}

/** Replaces a webinar's sentence by the one for another kind of session, if there is one. */
export const wordingFor =
  (noun: SessionNoun) =>
  (sentence: string): string =>
    WORDINGS[noun].get(sentence) ?? sentence
