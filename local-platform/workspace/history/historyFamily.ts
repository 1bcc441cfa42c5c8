import type { Family } from '../../platform'
import { followSessions } from './followSessions'
import { historyRoutes } from './historyRoutes'
import { seedHistory } from './seedHistory'
import { sessionWordRoutes } from './sessionWords'

/** The meetings that a workspace has held, with their questions, recordings and words. */
export const historyFamily: Family = {
  routes(api, platform) {
    followSessions(platform)
    historyRoutes(api, platform)
    sessionWordRoutes(api, platform)
  },
  seed: seedHistory,
}
