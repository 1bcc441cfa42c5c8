/*
 * Changes the room's controls, transcription, layout and title. Control wishes are first compared
 * with the meeting's current values, and just the real differences are sent on. Those take two
 * routes: the waiting room and the meeting lock go one by one through studio switches, and the
 * rest go to the meeting in a single update. The results come together in one message that can
 * report success and failure side by side.
 */
import { cutText, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import type { OxaActionResult } from '@protocol/oxa/tools'
import type { StageLayoutId } from '@protocol/room/records'
import { text } from '@/lib/language/text'
import { HOST_CONTROL_LABELS } from '@/realtime/room/records/session/hostControlLabels'
import { isStageLayoutId } from '@/realtime/room/records/stage/sharedStageLayout'
import {
  oxaActionFailed as failed,
  oxaActionOk as ok,
  type OxaHandlers,
  type OxaToolContext,
  settleOxaOutcome as settle,
} from '../outcomes'

const LONGEST_TITLE = 120

/**
 * The `Record` over `StageLayoutId` makes a new layout without a label a type error.
 */
const OXA_LAYOUT_LABELS: Record<StageLayoutId, string> = {
  gallery: 'Gallery',
  speaker_top: 'Speaker',
  focus: 'Focus',
  speaker_side: 'Speaker side',
}

/**
 * Reasons that a studio switch may give, worded to follow "couldn't turn the ... on:". A reason
 * that isn't listed gets a general wording instead.
 */
const OXA_SETTING_FAILURE_REASONS: Readonly<Record<string, string>> = {
  busy: 'a change to it is already in progress',
  loading: "the room's settings are still loading",
}

/** These two go through the Studio's own switches. */
const SWITCHES = new Map<string, 'setWaitingRoom' | 'setMeetingLocked'>([
  ['waitingRoomEnabled', 'setWaitingRoom'],
  ['meetingLocked', 'setMeetingLocked'],
])

type Wish = readonly [control: string, isOn: boolean]

/**
 * A control without a label is shown by its key, so `newControl` reads "newControl on".
 */
const labelOf = ([control]: Wish) => HOST_CONTROL_LABELS[control] ?? control
const stateWordsOf = (wish: Wish) => `${labelOf(wish)} ${wish[1] ? 'on' : 'off'}`

async function changeControls(context: OxaToolContext, wishes: readonly Wish[]): Promise<OxaActionResult> {
  const changed: Wish[] = []
  const notes: string[] = []
  // Switches are awaited one after another, so the notes keep the order of the wishes. A refusal
  // becomes a note and doesn't stop the remaining changes.
  for (const wish of wishes) {
    const setSwitch = SWITCHES.get(wish[0])
    if (!setSwitch) continue
    const { ok: isSaved, warning, reason = '' } = await context.studio[setSwitch](wish[1])
    const why = OXA_SETTING_FAILURE_REASONS[reason] ?? 'the server did not save it'
    if (isSaved) changed.push(wish)
    else notes.push(`couldn't turn the ${stateWordsOf(wish)}: ${why}`)
    // A saved change may still carry a warning; it is then listed under "Changed" and also after
    // "But".
    if (isSaved && warning) notes.push(warning)
  }
  const others = wishes.filter(([control]) => !SWITCHES.has(control))
  if (others.length > 0) {
    // The remaining controls share one update, so they are reported as changed or refused
    // together. The success text is empty because just the message of a failure is used.
    const result = await settle(context.meeting.emitHostControlsUpdate(Object.fromEntries(others)), '')
    if (result.ok) changed.push(...others)
    else notes.push(`couldn't change ${others.map(labelOf).join(', ')}: ${result.message}`)
  }
  const sentences = [
    changed.length > 0 && `Changed: ${changed.map(stateWordsOf).join(', ')}.`,
    notes.length > 0 && `But ${notes.join('; ')}.`,
  ]
  // One saved change is enough for `ok`, so a partly refused request still counts as done and its
  // message names what failed.
  return { ok: changed.length > 0, message: sentences.filter(Boolean).join(' ') }
}

/** The room's controls, its transcription, layout and title. */
export const SETTING_ACTIONS: OxaHandlers = {
  room_controls(context, { controls }) {
    const current: Record<string, unknown> = { ...context.meeting.hostControls }
    const wishes = Object.entries(recordOf(controls)).map(([control, isOn]): Wish => [control, !!isOn])
    // A control that was never set counts as off: turning `muteAll` off while it is absent is no
    // change, and turning it on is one.
    const changes = wishes.filter(([control, isOn]) => !!current[control] !== isOn)
    return changes.length > 0
      ? changeControls(context, changes)
      : ok(`Those were already set: ${wishes.map(stateWordsOf).join(', ')}.`)
  },

  turn_off_transcription: ({ meeting }) =>
    meeting.hostControls.transcriptionOff
      ? ok(text('Transcription is already off for this session.'))
      : settle(
          meeting.emitHostControlsUpdate({ transcriptionOff: true }),
          text(
            "Transcription is off for the rest of this session. I can't hear the room any more, but chat still reaches me.",
          ),
        ),

  set_layout({ studio }, { layout }) {
    if (!isStageLayoutId(layout)) return failed(`There's no layout called "${textOf(layout)}".`)
    const label = OXA_LAYOUT_LABELS[layout]
    if (studio.layout === layout) return ok(`The layout is already ${label}.`)
    // The same choice reaches further when the audience follows the stage, so the reply says whose
    // screen changes.
    const switched = studio.audienceFollowsLayout
      ? `Switched the stage to ${label}. The audience follows it.`
      : `Switched your view to ${label}. In meetings each person picks their own layout, so this changes only your screen.`
    return settle(studio.selectLayout(layout), switched)
  },

  set_session_title({ meeting }, { title: wanted, before }) {
    // Trimmed before it is cut, so spaces at the ends don't use up the 120, and a title of nothing
    // but spaces ends in the question below.
    const title = cutText(trimmedTextOf(wanted), LONGEST_TITLE)
    if (!title) return failed(text('What should the session be called?'))
    // The title that the host saw. The room refuses the change if its title is another by now.
    const expected = typeof before === 'string' && { expectedSessionName: before }
    // When `before` isn't a string, `expected` is false and spreading it adds no key, so the
    // update goes out without a title to compare.
    return settle(meeting.emitSessionUpdate({ sessionName: title, ...expected }), {
      text: text('Renamed the session "{title}".'),
      vars: { title },
    })
  },
}
