/** The whiteboard service's script for the local platform: a file of its own in the build, loaded with the first board. */
import { BOARD_LIMITS, SHEET } from '@protocol/whiteboard'
import type { BoardRoom, JoinRoomOptions } from '../service/WhiteboardSdk'
import { hasUnsentWork } from './BoardCopy'
import { BoardLink } from './BoardLink'
import { BoardView } from './BoardView'
import { isLine, isTextBox, paintLine, paintText } from './marks'

function roomOf(link: BoardLink, { isWritable, textBoxLabel }: JoinRoomOptions): BoardRoom {
  const view = new BoardView(link, textBoxLabel)
  return {
    get phase() {
      return link.phase.get()
    },
    get tool() {
      return view.tool
    },
    onPhaseChanged: (listener) => link.phase.subscribe(() => listener(link.phase.get())),
    setTool: (settings) => view.setTool(isWritable ? settings : { tool: 'selector' }),
    bindElement: (element) => view.bind(element),
    clearScene() {
      view.finish()
      // By name, so that a clearing that is sent again cannot take later work along.
      const ids = link.marks.get().map(({ id }) => id)
      while (ids.length > 0) link.change({ remove: ids.splice(0, BOARD_LIMITS.removalsAtOnce) })
    },
    snapshot(context, width, height) {
      const scale = Math.min(width / SHEET.width, height / SHEET.height)
      context.translate((width - scale * SHEET.width) / 2, (height - scale * SHEET.height) / 2)
      context.scale(scale, scale)
      for (const line of link.marks.get().filter(isLine)) paintLine(context, line)
      for (const box of link.marks.get().filter(isTextBox)) paintText(context, box)
    },
    disconnect() {
      view.bind(null)
      link.leave()
    },
  }
}

const LONGEST_OPENING_MS = 30_000

const openSdk = ({ serviceUrl }: { serviceUrl: string }) => ({
  joinRoom: (options: JoinRoomOptions) =>
    new Promise<BoardRoom>((resolve, reject) => {
      const link = new BoardLink(serviceUrl, options)
      const room = roomOf(link, options)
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
