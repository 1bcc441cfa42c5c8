/*
 * Starts, pauses and stops a room's recording, live stream and webinar for the assistant. Most
 * handlers take one path: refuse what the room can't do, answer at once if the state is already as
 * asked, use the studio control, then poll `context` until the change shows or a limit runs out.
 * What the poll reads decides the answer. Starting a recording also needs a true return from its
 * control, ending a webinar goes by that return alone, and ending the meeting waits for nothing.
 */
import type { OxaActionResult } from '@protocol/oxa/tools'
import { text } from '@/lib/language/text'
import {
  oxaActionFailed as failed,
  oxaActionOk as ok,
  type OxaHandlers,
  type OxaToolContext,
  waitForCondition,
} from './outcomes'

const RECORDING_WAIT_MS = 10_000
const PAUSE_WAIT_MS = 6_000
/**
 * The longest wait here. It has to stay below the 25 seconds that OxaRoomTools allows an action,
 * which also cover the control's own time; past that, the general "still going" answer is sent
 * instead.
 */
const ON_AIR_WAIT_MS = 20_000
const OFF_AIR_WAIT_MS = 10_000
/** Ending the room closes the connection, so the assistant's answer is sent this long before. */
const END_DELAY_MS = 400

const NOT_RECORDING = text("Nothing's recording right now.")
const NO_WEBINAR = text("This room isn't a webinar.")

/**
 * These three take the whole context and read it on each call, so a poll sees the current state. A
 * value stored before the wait would stay as it was.
 */
const isRecording = ({ meeting }: OxaToolContext) => meeting.recording.isRecording
const isPaused = ({ meeting }: OxaToolContext) => meeting.recording.recordingStatus === 'paused'
const isStreaming = ({ studio }: OxaToolContext) => studio.isLive || studio.streamsActive

/**
 * Returns null when streaming is possible here, otherwise the refusal to send. Both live handlers
 * call it first, so a webinar that can't stream directly is pointed to the webinar actions.
 */
function liveStreamRefusal({ studio }: OxaToolContext): OxaActionResult | null {
  if (studio.canGoLive) return null
  return failed(
    studio.isWebinarLike
      ? text(
          'This is a webinar, so it goes live when the webinar starts. Ask me to start or end the webinar instead.',
        )
      : text("This room doesn't stream live. Live streaming is for live-stream sessions."),
  )
}

/**
 * The Studio's controls show their errors on screen. So the assistant uses a control and then
 * reports what has changed.
 */
export const OXA_BROADCAST_ACTIONS: OxaHandlers = {
  async start_recording(context) {
    if (isRecording(context))
      return ok(isPaused(context) ? text('The recording is on, but paused.') : text('Already recording.'))
    if (context.studio.isStartingRecording) return ok(text('The recording is already starting.'))
    if (!(await context.studio.startRecording()))
      return failed(text("The recording didn't start. The reason is on screen."))
    // The control has already reported a start, so running out of time is still a success here,
    // only with a more careful sentence.
    return (await waitForCondition(() => isRecording(context), RECORDING_WAIT_MS))
      ? ok(text('Recording started.'))
      : ok(text('The recording is starting. It can take a few seconds to show.'))
  },

  async stop_recording(context) {
    // Nothing to stop counts as success, because the room is already as asked. Pausing and
    // resuming fail in the same case, since they need a recording to work on.
    if (!isRecording(context)) return ok(NOT_RECORDING)
    void context.studio.stopRecording()
    return (await waitForCondition(() => !isRecording(context), RECORDING_WAIT_MS))
      ? ok(text('Recording stopped. It will be in Recordings once it finishes saving.'))
      : failed(text("The recording hasn't stopped yet."))
  },

  async pause_recording(context) {
    if (!isRecording(context)) return failed(NOT_RECORDING)
    if (isPaused(context)) return ok(text('The recording is already paused.'))
    await context.studio.pauseRecording()
    return (await waitForCondition(() => isPaused(context), PAUSE_WAIT_MS))
      ? ok(text('Recording paused.'))
      : failed(text("The recording didn't pause. The reason is on screen."))
  },

  async resume_recording(context) {
    if (!isRecording(context)) return failed(NOT_RECORDING)
    if (!isPaused(context)) return ok(text("The recording isn't paused."))
    await context.studio.resumeRecording()
    return (await waitForCondition(() => !isPaused(context), PAUSE_WAIT_MS))
      ? ok(text('Recording resumed.'))
      : failed(text("The recording didn't resume. The reason is on screen."))
  },

  async go_live(context) {
    const refusal = liveStreamRefusal(context)
    if (refusal) return refusal
    if (context.studio.isLive) return ok(text("We're already live."))
    if (context.studio.streamsActive) return ok(text('The live stream is already starting.'))
    await context.studio.goLive()
    // Only `isLive` confirms the start; `streamsActive` is already true while a destination is
    // still starting. Stopping waits for both to be false.
    return (await waitForCondition(() => context.studio.isLive, ON_AIR_WAIT_MS))
      ? ok(text("We're live."))
      : failed(text("Go Live was pressed, but the stream hasn't confirmed yet. Check the Live button."))
  },

  async stop_live(context) {
    const refusal = liveStreamRefusal(context)
    if (refusal) return refusal
    if (!isStreaming(context)) return ok(text("We're not live right now."))
    await context.studio.stopLive()
    return (await waitForCondition(() => !isStreaming(context), OFF_AIR_WAIT_MS))
      ? ok(text('Stopped the live stream.'))
      : failed(text('The stream is still live. Check the Live button.'))
  },

  async start_webinar(context) {
    if (!context.studio.isWebinarLike) return failed(NO_WEBINAR)
    if (context.studio.webinarStarted) return ok(text('The webinar is already live.'))
    await context.studio.startWebinar()
    return (await waitForCondition(() => context.studio.webinarStarted, ON_AIR_WAIT_MS))
      ? ok(text('The webinar is live for the audience.'))
      : failed(text("The webinar didn't start. The reason is on screen."))
  },

  async end_webinar({ studio }) {
    if (!studio.isWebinarLike) return failed(NO_WEBINAR)
    if (!studio.webinarStarted) return ok(text("The webinar hasn't started."))
    // An undefined answer counts as not ended, just like false.
    return (await studio.endWebinar())
      ? ok(text('Ended the webinar. The audience has left; hosts are still here.'))
      : failed(text("The webinar didn't end. The reason is on screen."))
  },

  end_meeting({ studio }) {
    // Scheduled, not awaited: the answer below is returned first and has 400 ms to leave before
    // the connection closes.
    setTimeout(() => studio.endMeetingForAll(), END_DELAY_MS)
    return ok(text('Ending the meeting for everyone now.'))
  },
}
