/*
 * Handles announcements, chat messages, drawings and the laser pointer, and joins these handlers
 * with those for elements and playback into the exported tables. Where the meeting's state shows
 * that a wish is already met, the handler says so and sends nothing. Otherwise most outcomes go to
 * settleOxaOutcome with the sentence for success, while deleting a message counts as done only
 * when the awaited answer has `ok` set to true.
 */
import { cutText, idText, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import {
  oxaActionFailed as failed,
  oxaActionOk as ok,
  type OxaAnswer,
  type OxaHandler,
  type OxaHandlers,
  settleOxaOutcome as settle,
} from '../outcomes'
import { ELEMENT_ACTIONS, ELEMENT_LOOKS } from './elementActions'
import { PLAYBACK_ACTIONS, PLAYBACK_LOOKS } from './playbackActions'

const LONGEST_ANNOUNCEMENT = 280

/**
 * Builds a handler for one chat message from the `message` argument. A user called Guest gives
 * "Guest's message" for the reply; without a user it is "the message".
 */
const onMessage =
  (act: (meeting: MeetingStateValue, id: string, whose: string) => OxaAnswer): OxaHandler =>
  ({ meeting }, { message }) => {
    const { id, user } = recordOf(message)
    return act(meeting, idText(id), textOf(user) ? `${textOf(user)}'s message` : 'the message')
  }

/**
 * Both ids pass through idText, so they are compared in the same form.
 */
const isPinned = ({ pinnedMessages }: MeetingStateValue, messageId: string) =>
  pinnedMessages.some(({ id }) => idText(id) === messageId)

const CHAT_ACTIONS: OxaHandlers = {
  announce({ meeting }, { message }) {
    // Trimming comes before the check, so a message of spaces alone is refused. The reply quotes
    // the same cut words that were sent.
    const words = cutText(trimmedTextOf(message), LONGEST_ANNOUNCEMENT)
    if (!words) return failed(text('What should the announcement say?'))
    const sent = meeting.emitBroadcastMessage(words)
    return settle(sent, `Announced to everyone: "${words}"`, text("The announcement didn't go out."))
  },

  pin_message: onMessage((meeting, id, whose) =>
    isPinned(meeting, id)
      ? ok(text('That message is already pinned.'))
      : settle(meeting.emitPinMessage(id, true), `Pinned ${whose}.`),
  ),

  unpin_message: onMessage((meeting, id, whose) =>
    isPinned(meeting, id)
      ? settle(meeting.emitPinMessage(id, false), `Unpinned ${whose}.`)
      : ok(text("That message isn't pinned.")),
  ),

  feature_comment: onMessage((meeting, id, whose) =>
    settle(meeting.emitFeatureComment({ id }), `Featured ${whose} on stage.`),
  ),

  delete_message: onMessage(async (meeting, id, whose) =>
    recordOf(await meeting.emitDeleteMessage(id)).ok === true
      ? ok(`Deleted ${whose}.`)
      : failed(text("I couldn't confirm that the message was deleted.")),
  ),
}

const POINTER_ACTIONS: OxaHandlers = {
  clear_annotations: ({ meeting }) =>
    meeting.annotationState.strokes.length === 0
      ? ok(text('There are no drawings to clear.'))
      : settle(
          meeting.emitAnnotationClear(),
          text('Cleared the drawings for everyone.'),
          text("The drawings didn't clear."),
        ),

  release_laser({ meeting }) {
    // The owner's name is read before the release, so the reply can still tell who held the
    // pointer.
    const { isActive, ownerName } = meeting.laserPointerState
    if (!isActive) return ok(text("Nobody's using the laser pointer."))
    return settle(
      meeting.emitLaserPointerForceRelease(),
      `Took the laser pointer back${ownerName ? ` from ${ownerName}` : ''}.`,
      text("The laser pointer wasn't released."),
    )
  },

  laser_pointer({ meeting, studio }, { enabled }) {
    // Anything but true means off, a missing value included.
    const isOn = enabled === true
    // The state stores the opposite of `isOn`, so two differing values mean that the wish is
    // already met: `isOn` true and `disabled` false answers that it is already on.
    if (meeting.laserPointerState.disabled !== isOn)
      return ok(isOn ? text('The laser pointer is already on.') : text('The laser pointer is already off.'))
    const turned = isOn
      ? text('Turned the laser pointer on for the room.')
      : text('Turned the laser pointer off for the room.')
    return settle(studio.setLaserDisabled(!isOn), turned, text("The laser pointer setting didn't change."))
  },
}

/** What the assistant does to all that the audience sees and reads. */
export const OXA_STAGE_ACTIONS: OxaHandlers = {
  ...ELEMENT_ACTIONS,
  ...PLAYBACK_ACTIONS,
  ...CHAT_ACTIONS,
  ...POINTER_ACTIONS,
}

/**
 * Chat and pointer actions have no look in this table. The two spread tables share no names; if
 * they did, the playback entry would win.
 */
export const OXA_STAGE_LOOKS: OxaHandlers = { ...ELEMENT_LOOKS, ...PLAYBACK_LOOKS }
