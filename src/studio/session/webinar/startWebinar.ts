import { listOf, recordOf, textOf } from '@protocol/fields'
import { canPresentRole } from '@protocol/roles'
import { translate } from '@/lib/language/translate'
import { showToast } from '@/lib/toasts/toast'
import type { Studio } from '../../state/Studio'

/** Opens the webinar for its audience, and leads the host on to those who wait. */
export async function startStudioWebinar({ room, session, panels }: Studio): Promise<void> {
  if (session.get().webinarChange || room.get().snapshot?.webinarLaunchedAt) return
  session.patch({ webinarChange: 'starting' })
  const { ok, error, notSwitchedOff } = await room.get().emitSessionUpdate({ webinarStarted: true })
  session.patch({ webinarChange: null })
  if (!ok) {
    const description = translate(error || "We couldn't start this webinar. Please try again.")
    showToast({
      title: translate('Webinar could not start'),
      description,
      variant: 'destructive',
      duration: 8_000,
    })
    return
  }
  const names = listOf(notSwitchedOff).map(
    (one) => textOf(one) || textOf(recordOf(one).name) || translate('A guest'),
  )
  if (names.length > 0) panels.openDialog('stillOnAir', { names })
  if (room.get().hostControls.waitingRoomEnabled) panels.openPanel('participants')
  else showToast({ title: translate('Webinar is live'), duration: 3_000 })
}

/** The press on "Start Webinar". People who are in the meeting still would become its audience, so that is asked first. */
export function askToStartWebinar(studio: Studio): void {
  const people = Object.values(studio.room.get().snapshot?.participants ?? {})
  const guests = people
    .filter(({ role }) => !canPresentRole(role) && role !== 'viewer')
    .map(({ displayName }) => displayName)
  if (guests.length > 0) studio.panels.openDialog('startWithGuests', { guests })
  else void startStudioWebinar(studio)
}

/** Lets in everybody who waits for a webinar that runs. */
export async function admitAllWaiting({ session, waitingRoom }: Studio): Promise<void> {
  if (session.get().webinarChange) return
  session.patch({ webinarChange: 'admitting' })
  const { ok, message, messageVars } = await waitingRoom.admitAll()
  session.patch({ webinarChange: null })
  if (ok === false)
    showToast({
      title: translate('Could not admit guests'),
      description: message && translate(message, messageVars),
      variant: 'destructive',
    })
}
