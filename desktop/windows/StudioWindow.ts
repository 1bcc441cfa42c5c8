import type { Page, ShellView, ShellWindow } from '../runtime/Runtime'

/** A window that shows the web application, and the page in it. */
export interface StudioWindow {
  win: ShellWindow
  contents: Page
}

export const DEFAULT_TINT = '#020817'

/** The data that the shell stores for a Studio window while it exists. */
export interface StudioWindowRecord extends StudioWindow {
  appView: ShellView
  chromeView: ShellView
  chromeContents: Page
  /** Kept for clearing up when the pages themselves are gone. */
  contentsId: number
  chromeContentsId: number
  tint: string
  tone: 'dark' | 'light'
  stopTintTimers: (() => void)[]
  samplingTint: boolean
  /** The page is in a full screen of its own, a video for instance. */
  htmlFullScreen: boolean
  pageClosed: boolean
  /** The page was told to close, after the person has agreed to leave its meeting. */
  isLeaving: boolean
  /** The page doesn't react, so it can't be asked whether it may close. */
  pageHangs: boolean
}

export const isOpen = ({ win, contents }: StudioWindow): boolean =>
  !win.isDestroyed() && !contents.isDestroyed()

export const isInAnyFullScreen = ({ win, htmlFullScreen }: StudioWindowRecord): boolean =>
  htmlFullScreen || win.isFullScreen()
