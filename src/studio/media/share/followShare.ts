import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { onLeave } from '../../state/leaveSteps'
import type { Studio } from '../../state/Studio'
import { watch, watchAll } from '../../state/watch'
import { denialNotice, SHARE_NOTICES } from './shareNotices'
import { shareDenialOf } from './shareRights'
import { shareOf } from './StudioShare'

const TAKES_KEYS =
  'input, textarea, select, [contenteditable]:not([contenteditable="false"]), [role="dialog"], [role="alertdialog"], [role="menu"]'

/** Alt+S also works while a button has the focus, as one has after every click; in a field it types a letter on a Mac. */
function isShareKey(event: KeyboardEvent): boolean {
  const { code, altKey, ctrlKey, metaKey, shiftKey, repeat, target } = event
  if (code !== 'KeyS' || !altKey || ctrlKey || metaKey || shiftKey || repeat || event.defaultPrevented)
    return false
  return !(target instanceof Element && target.closest(TAKES_KEYS))
}

/** After a lost connection the room's stage is up to date again within this time. */
const CATCH_UP_MS = 10_000

/** Ends the own share when the room, the connection or a change of rights says so. */
function followEnd(studio: Studio, signal: AbortSignal) {
  const { room, media, entry, session, role } = studio
  const { state, stop } = shareOf(studio)
  let caughtUpAt = 0
  let sharedIn: { channel: string | null; sessionId?: string | null } = { channel: null }
  const noteReturn = (isAway: boolean) => {
    if (isAway) caughtUpAt = Infinity
    else if (caughtUpAt === Infinity) caughtUpAt = Date.now() + CATCH_UP_MS
  }
  watch(room, ({ isReconnecting }) => isReconnecting, noteReturn, signal)
  const readFacts = () => ({
    ...state.get(),
    denial: shareDenialOf(studio),
    holdsSlot: room.get().screenShareState.presenterId === entry.get().participantId,
    isPublished: media.get().screenShareUid !== null,
    channel: session.get().breakoutChannel,
    sessionId: room.get().snapshot?.sessionId,
  })
  // The room frees the place of a page that is disconnected for long. In that case nobody has
  // stopped the share, nor when the room's next event begins.
  const whyEnded = (sessionId?: string | null) => {
    const { hasEndedForNext } = room.get().screenShareState
    if (hasEndedForNext || sessionId !== sharedIn.sessionId) return SHARE_NOTICES.nextSession()
    return Date.now() < caughtUpAt
      ? SHARE_NOTICES.lost()
      : SHARE_NOTICES.endedByRoom({ runsRoom: role.get().canManage })
  }
  watchAll(
    [state, room, media, entry, session],
    readFacts,
    ({ own, isLive, denial, holdsSlot, isPublished, channel, sessionId }) => {
      if (!own) sharedIn = { channel, sessionId }
      if (!own) return
      if (denial && denial !== 'loading') void stop(denialNotice(denial))
      else if (isLive && channel !== sharedIn.channel) void stop(SHARE_NOTICES.moved())
      else if (isLive && !isPublished) void stop()
      else if (isLive && !holdsSlot) void stop(whyEnded(sessionId))
    },
    signal,
  )
}

/** After this time, the room has usually received the end of a share. */
const FORGOTTEN_AFTER_MS = 5_000

/**
 * Ends a share that the room still shows although this page has none. That happens if the page was
 * offline when it ended, or has crashed. Everybody would wait for the picture, and no guest could
 * share.
 */
function endForgotten({ room, entry }: Studio, { state }: ReturnType<typeof shareOf>, signal: AbortSignal) {
  const stops = createStillWanted(signal)
  const readFacts = () => {
    const { screenShareState, isRoomJoinConfirmed } = room.get()
    const { own, isStarting } = state.get()
    const isOwn = screenShareState.presenterId === entry.get().participantId
    const isForgotten = isOwn && !own && !isStarting && isRoomJoinConfirmed
    return { startedAt: isForgotten ? screenShareState.startedAt : null }
  }
  const stop = async ({ startedAt }: ReturnType<typeof readFacts>) => {
    const wanted = stops.begin()
    while (startedAt && (await wait(FORGOTTEN_AFTER_MS, wanted)))
      await room.get().emitScreenShareStop({ expectedStartedAt: startedAt })
  }
  watchAll([state, room, entry], readFacts, stop, signal)
}

/**
 * Tells the room that the share is frozen, or moves again, until the room knows: the press may come
 * while the connection is broken.
 */
function tellFreeze({ room }: Studio, { state }: ReturnType<typeof shareOf>, signal: AbortSignal) {
  const readFacts = () => {
    const { screenShareState, isRoomJoinConfirmed } = room.get()
    const { isLive, isFrozen } = state.get()
    const isKnown = screenShareState.isPaused === isFrozen
    return { untold: isLive && isRoomJoinConfirmed && !isKnown ? isFrozen : null }
  }
  const tell = ({ untold }: ReturnType<typeof readFacts>) =>
    untold !== null && void room.get().emitScreenSharePause(untold)
  watchAll([state, room], readFacts, tell, signal)
}

function followEngineSignals(studio: Studio, signal: AbortSignal) {
  const share = shareOf(studio)
  const reactions = [
    ['screenShareEndedSignal', () => void share.stop(SHARE_NOTICES.lost())],
    ['screenShareRecoveredSignal', () => share.say(SHARE_NOTICES.recovered())],
    ['sharedAudioEndedSignal', () => share.say(SHARE_NOTICES.soundStopped())],
  ] as const
  for (const [counter, react] of reactions) {
    const before = studio.media.get()[counter]
    watch(
      studio.media,
      (media) => media[counter],
      (count) => count > before && react(),
      signal,
    )
  }
}

/** Looks after this person's share for as long as the page stands, and binds its hotkey. */
export function followShare(studio: Studio, signal: AbortSignal): void {
  const share = shareOf(studio)
  share.isClosed = false
  followEnd(studio, signal)
  followEngineSignals(studio, signal)
  endForgotten(studio, share, signal)
  tellFreeze(studio, share, signal)

  // The stage shows the capture itself: what is sent may be a still.
  const showCapture = (screenStream: MediaStream | undefined) => studio.stageInputs.patch({ screenStream })
  watch(share.state, ({ own }) => (own?.audioOnly === false ? own.capture : undefined), showCapture, signal)

  const toggleByKey = (event: KeyboardEvent) => {
    if (!isShareKey(event) || !studio.media.get().joined) return
    event.preventDefault()
    void share.toggleStudioScreenShare()
  }
  window.addEventListener('keydown', toggleByKey, { signal })

  const forgetLeaveStep = onLeave(studio, {
    stage: 'capture',
    failure: 'Could not stop the screen share:',
    run: () => void share.stop(),
  })
  signal.addEventListener('abort', () => {
    forgetLeaveStep()
    share.isClosed = true
    void share.stop()
  })
}
