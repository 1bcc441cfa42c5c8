/*
 * Joins the parts of the clip feature into one unit of the platform, with a single cutter that the
 * clip routes wake and the server's life cycle starts and stops.
 */
import type { Family } from '../../platform'
import { clipAnalyticsRoutes } from './clipAnalytics'
import { clipFileRoutes } from './clipFiles'
import { clipRoutes } from './clipRoutes'
import { ClipCutter } from './cutting/ClipCutter'
import { linkRoutes } from './links/linkRoutes'
import { visitorRoutes } from './links/visitorRoutes'
import { seedClips } from './seedClips'

/** Clips: cut from recordings in the background, shared by links, and counted when they are watched. */
export const clipsFamily: Family = {
  routes(api, platform) {
    const cutter = new ClipCutter(platform)
    api.addHook('onReady', async () => cutter.resume())
    // Closing keeps further cuts from starting, but does not wait for a running one.
    api.addHook('onClose', async () => cutter.close())
    clipRoutes(api, platform, cutter)
    for (const addRoutes of [clipFileRoutes, linkRoutes, visitorRoutes, clipAnalyticsRoutes])
      addRoutes(api, platform)
  },
  seed: seedClips,
}
