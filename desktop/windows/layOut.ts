import { isInAnyFullScreen, isOpen, type StudioWindowRecord } from './StudioWindow'

const stripHeight = (platform: NodeJS.Platform): number => (platform === 'darwin' ? 34 : 30)

/** The strip above, the page below; in any full screen the page has the window for itself. */
export function layOut(record: StudioWindowRecord, platform: NodeJS.Platform): void {
  if (!isOpen(record)) return
  const [width = 0, height = 0] = record.win.getContentSize()
  const top = isInAnyFullScreen(record) ? 0 : stripHeight(platform)
  record.chromeView.setVisible(top > 0)
  record.chromeView.setBounds({ x: 0, y: 0, width, height: top })
  record.appView.setBounds({ x: 0, y: top, width, height: Math.max(0, height - top) })
}
