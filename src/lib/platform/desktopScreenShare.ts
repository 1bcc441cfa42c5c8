import { getDesktopBridge, type DesktopScreenShare } from './desktopBridge'

/** What a person asks to share. */
export type ScreenShareType = 'screen' | 'window' | 'tab' | 'computer-audio'

export const getScreenShare = (): DesktopScreenShare | null => getDesktopBridge()?.screenShare ?? null

/** Whether the desktop shell lets the page pick what to share. */
export const hasDesktopScreenSharePicker = (): boolean => getScreenShare() !== null

export const canShareDesktopSound = (): boolean => getScreenShare()?.canShareSound === true

/** Whether the operating system shows a picker of its own, so that the page draws none. */
export const usesSystemScreenSharePicker = (): boolean => getScreenShare()?.usesSystemPicker === true
