/*
 * Holds the label and theme for each kind of session, and picks the taglines for the audience.
 * Labels and taglines are meant to be translated where they are shown.
 */
import { text } from '@/lib/language/translate'

const STREAM = { label: text('Live Stream'), theme: 'stream' }

/**
 * Keys are matched exactly, so "Webinar" with a capital falls back to the meeting look. The
 * own-property check in `sessionLookOf` does the same for a name like "constructor", which a plain
 * lookup would find on the prototype.
 */
const SESSION_LOOKS = {
  meeting: { label: text('Meeting'), theme: 'meeting' },
  webinar: { label: text('Webinar'), theme: 'webinar' },
  livestream: STREAM,
  live_stream: STREAM,
  stream: STREAM,
  viewer: { label: text('Live Session'), theme: 'viewer' },
}

/** The name and the colors of a kind of session; an unknown kind looks like a meeting. */
export const sessionLookOf = (sessionType: string) =>
  Object.hasOwn(SESSION_LOOKS, sessionType)
    ? SESSION_LOOKS[sessionType as keyof typeof SESSION_LOOKS]
    : SESSION_LOOKS.meeting

const SOUND_CHECK = text('SOUND CHECK')
/**
 * `PrejoinFrame` fills in the label in capitals: a webinar gives "WEBINAR TIME" in English.
 */
const SESSION_TIME = text('{label} TIME')
const GET_COMFORTABLE = text('GET COMFORTABLE')
const READY = text('READY WHEN YOU ARE')

/** The words that pass by behind the screen. */
export function taglinesFor({
  isClinicVisit,
  watches,
}: {
  isClinicVisit?: boolean
  watches?: boolean
}): string[] {
  // Checked first, so a clinic visit keeps its calm words even if `watches` is set too.
  if (isClinicVisit)
    return [text('CHECK YOUR CAMERA'), SOUND_CHECK, GET_COMFORTABLE, text('YOUR VISIT'), READY]
  if (watches)
    return [SOUND_CHECK, text('GRAB A SEAT'), SESSION_TIME, GET_COMFORTABLE, text('ENJOY THE SHOW'), READY]
  return [
    text('CHECK YOUR LIGHTING'),
    SOUND_CHECK,
    text('LOOK YOUR BEST'),
    text('GET READY'),
    SESSION_TIME,
    text('GOING LIVE SOON'),
    text('LIGHTS CAMERA ACTION'),
    text('YOU GOT THIS'),
  ]
}
