/*
 * Adds the HTTP routes for recordings, then attaches the listeners that follow long or rewritten
 * chats and attendance. The seed is handed over as it is.
 */
import { textOf } from '@protocol/fields'
import type { Family } from '../../platform'
import { followRewrittenChats, keepLongChats } from './capture/recordingLife'
import { reviewReplay } from './changeRecording'
import { fileRoutes } from './files/fileRoutes'
import { folderRoutes } from './folderRoutes'
import { libraryRoutes } from './libraryRoutes'
import { seedRecordings } from './seed/seedRecordings'
import { shareRoutes } from './shareRoutes'
import { wordRoutes } from './words/wordRoutes'

/** Recordings once they are captured: the library, its folders, share links, files and words. */
export const recordingsFamily: Family = {
  routes(api, platform) {
    for (const addRoutes of [libraryRoutes, folderRoutes, shareRoutes, fileRoutes, wordRoutes])
      addRoutes(api, platform)
    keepLongChats(platform)
    followRewrittenChats(platform)
    // Every attendance record leads to another look at the replay of its webinar, so the choice
    // isn't settled once and for all when a recording ends.
    platform.events.on('attendance.recorded', ({ data }) => reviewReplay(platform, textOf(data.webinarId)))
  },
  seed: seedRecordings,
}
