/*
 * Binds the Runtime type to Electron's real modules, so that code which is handed a runtime
 * reaches windows, sessions, menus and child processes through one object. Some members are
 * Electron's own objects passed on as they are, while others are small functions that touch
 * Electron only when they are called.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import {
  app,
  autoUpdater,
  BaseWindow,
  clipboard,
  desktopCapturer,
  dialog,
  ipcMain,
  Menu,
  nativeTheme,
  net,
  protocol,
  screen,
  session,
  shell,
  systemPreferences,
  webContents,
  WebContentsView,
} from 'electron'
import { systemClock } from './Clock'
import type { Runtime } from './Runtime'

const runFile = promisify(execFile)

/**
 * The real runtime. Only this module imports it, because importing it outside the shell starts a
 * download.
 */
export const electronRuntime: Runtime = {
  platform: process.platform,
  systemVersion: process.getSystemVersion(),
  execPath: process.execPath,
  clock: systemClock,
  app,
  protocol,
  fetchFile: (fileUrl) => net.fetch(fileUrl),
  openWindow: (options) => new BaseWindow(options),
  openView: (options) => new WebContentsView(options),
  // The casts hold only for objects that openWindow and openView made.
  addView: (win, view) => (win as BaseWindow).contentView.addChildView(view as WebContentsView),
  allWindows: () => BaseWindow.getAllWindows(),
  focusedWindow: () => BaseWindow.getFocusedWindow(),
  // A named partition yields the same session each time, so handlers set on it once also hold for
  // views opened later.
  session: (partition) => (partition ? session.fromPartition(partition) : session.defaultSession),
  channels: ipcMain,
  pageOfFrame: (frame) => webContents.fromFrame(frame),
  // The screen module refuses to be touched before the app is ready.
  screen: {
    getPrimaryDisplay: () => screen.getPrimaryDisplay(),
    getDisplayMatching: (bounds) => screen.getDisplayMatching(bounds),
  },
  capturer: desktopCapturer,
  dialog,
  clipboard,
  openExternal: (address) => shell.openExternal(address),
  // Null is passed on as it is and removes the menu, since buildFromTemplate needs a list.
  setMenu: (menus) => Menu.setApplicationMenu(menus && Menu.buildFromTemplate(menus)),
  theme: nativeTheme,
  systemPreferences,
  loadUpdater: async () => (await import('electron-updater')).default.autoUpdater,
  macUpdater: autoUpdater,
  // Starts the file without a shell, so args arrive literally. The promise rejects on a non-zero
  // exit code and when the timeout kills the program.
  runProgram: (file, args, timeoutMs) => runFile(file, args, { timeout: timeoutMs }),
}
