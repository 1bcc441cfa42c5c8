/** The whiteboard service's script for the local platform: a file of its own in the build, loaded with the first board. */
import { BOARD_LIMITS, type Mark, SHEET } from '@protocol/whiteboard'
import type { BoardRoom, JoinRoomOptions } from '../service/WhiteboardSdk'
import { BoardConnection } from './BoardConnection'
import { hasUnsentWork } from './BoardCopy'
import { BoardView } from './BoardView'
import { InkPicture } from './InkPicture'
import { isLine, isTextBox, paintText, takesAway } from './marks'

function roomOf(connection: BoardConnection, { isWritable, textBoxLabel }: JoinRoomOptions): BoardRoom {
  const view = new BoardView(connection, textBoxLabel)
  /** The marks that everybody in the room sees. Pale marks are only for the host. */
  const shared = () => connection.marks.get().filter(({ isPast }) => !isPast)
  return {
    get phase() {
      return connection.phase.get()
    },
    get tool() {
      return view.tool
    },
    onPhaseChanged: (listener) => connection.phase.subscribe(() => listener(connection.phase.get())),
    setTool: (settings) => view.setTool(isWritable ? settings : { tool: 'selector' }),
    bindElement: (element) => view.bind(element),
    clearScene() {
      view.finish()
      // Erasers that have touched pale ink must stay, or that ink would come back.
      const pale = connection.marks.get().filter((mark) => isLine(mark) && mark.isPast)
      const isNeeded = (mark: Mark) =>
        isLine(mark) && mark.kind === 'rub' && pale.some((ink) => takesAway(mark, ink))
      // Removes marks by id. If the request is repeated, it can't remove later drawings.
      const ids = shared().flatMap((mark) => (isNeeded(mark) ? [] : mark.id))
      while (ids.length > 0) connection.change({ remove: ids.splice(0, BOARD_LIMITS.removalsAtOnce) })
    },
    snapshot(context, width, height) {
      const scale = Math.min(width / SHEET.width, height / SHEET.height)
      context.translate((width - scale * SHEET.width) / 2, (height - scale * SHEET.height) / 2)
      context.scale(scale, scale)
      const lines = shared().filter(isLine)
      const picture = new InkPicture(Math.round(scale * SHEET.width), lines)
      picture.add(lines)
      picture.drawOn(context, 'shared')
      for (const box of shared().filter(isTextBox)) paintText(context, box)
    },
    disconnect() {
      view.bind(null)
      connection.leave()
    },
  }
}

const LONGEST_OPENING_MS = 30_000

const openSdk = ({ serviceUrl }: { serviceUrl: string }) => ({
  joinRoom: (options: JoinRoomOptions) =>
    new Promise<BoardRoom>((resolve, reject) => {
      const connection = new BoardConnection(serviceUrl, options)
      const room = roomOf(connection, options)
      const patience = setTimeout(() => settle(false), LONGEST_OPENING_MS)
      const unsubscribe = room.onPhaseChanged((phase) => settle(phase === 'connected'))
      function settle(isOpen: boolean) {
        clearTimeout(patience)
        unsubscribe()
        if (isOpen) return resolve(room)
        room.disconnect()
        reject(new Error())
      }
    }),
})

window.halvoWhiteboard = Object.assign(openSdk, { hasUnsentWork })
window.addEventListener('beforeunload', (event) => {
  if (hasUnsentWork()) event.preventDefault()
})
