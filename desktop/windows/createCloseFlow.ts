import type { LiveSessions } from '../commands/createLiveSessions'
import type { Runtime } from '../runtime/Runtime'
import type { StudioWindowRecord } from './StudioWindow'

const LEAVE = 0
const STAY = 1

/** Closing a window, quitting and restarting ask first: nobody loses a meeting or unsaved work. */
export function createCloseFlow({ app, dialog }: Runtime, liveSessions: LiveSessions) {
  let quitRequested = false
  app.on('before-quit', () => {
    quitRequested = true
  })

  function mayLeave({ win }: StudioWindowRecord, detail: string): boolean {
    const answer = dialog.showMessageBoxSync(win as Electron.BaseWindow, {
      type: 'question',
      buttons: ['Leave', 'Stay'],
      defaultId: STAY,
      cancelId: STAY,
      title: 'Halvo Studio',
      message: 'Leave this page?',
      detail,
      noLink: true,
    })
    if (answer === LEAVE) return true
    quitRequested = false
    return false
  }

  const mayEndMeeting = (record: StudioWindowRecord) =>
    !liveSessions.isLive(record.contentsId) || mayLeave(record, 'You are in a live session.')

  function attachCloseFlow(record: StudioWindowRecord): void {
    const { win, contents } = record
    const goesOn = () => {
      record.pageHangs = false
      record.isLeaving = false
    }
    contents.on('unresponsive', () => (record.pageHangs = true))
    contents.on('responsive', goesOn)
    contents.on('did-navigate', goesOn)
    win.on('close', (event) => {
      if (record.pageClosed || contents.isDestroyed() || record.pageHangs) return
      event.preventDefault()
      // While the page is closing, a quit asks this window once more for each other one that has closed.
      record.isLeaving ||= mayEndMeeting(record)
      if (record.isLeaving) contents.close({ waitForBeforeUnload: true })
    })
    // Here, preventing the event means that the page may be left although it wants to stay.
    contents.on('will-prevent-unload', (event) => {
      if (mayLeave(record, 'Changes you made may not be saved.')) event.preventDefault()
      else record.isLeaving = false
    })
    contents.on('destroyed', () => {
      record.pageClosed = true
      if (!win.isDestroyed()) win.close()
      // The system cancelled quitting when this window didn't close at once, so it is started
      // again.
      if (quitRequested) app.quit()
    })
  }

  return { attachCloseFlow, mayEndMeeting }
}
