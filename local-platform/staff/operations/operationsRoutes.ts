/*
 * Connects the paths of the operations pages to the functions that compute their answers. They are
 * all added through routes.read with its usual right, so a caller is checked before any of these
 * functions runs.
 */
import type { Platform } from '../../platform'
import { pageWanted, type StaffRoutes } from '../guard/staffRoutes'
import { listChanges } from './changelog'
import { readCosts, readDailyCosts } from './costs'
import { findPartners, findRooms } from './directories'
import { listFailedRecordings, readHealth } from './health'
import { readLaunchChecklist } from './launchChecklist'

/** What all staff may read of the platform itself. */
export function operationsRoutes(routes: StaffRoutes, platform: Platform) {
  routes.read('/rooms', ({ query }) => findRooms(platform, query))
  routes.read('/partners', ({ query }) => findPartners(platform, query))
  routes.read('/costs', () => readCosts(platform))
  routes.read('/costs/daily', () => readDailyCosts(platform))
  routes.read('/health', () => readHealth(platform))
  // 20 recordings are listed unless the request sets a limit, which pageWanted keeps between 1 and
  // 200. An offset has no effect here.
  routes.read('/health/failed-recordings', ({ query }) => ({
    recordings: listFailedRecordings(platform, pageWanted(query, 20).limit),
  }))
  routes.read('/launch-checklist', () => readLaunchChecklist(platform))
  routes.read('/changelog', ({ query }) => {
    const category = query.text('category')
    const { limit, skip } = pageWanted(query, 20)
    // Filtering comes before slicing, so total counts the matching changes and not the page.
    // Without a category all changes match.
    const changes = listChanges(platform).filter((change) => !category || change.category === category)
    return { entries: changes.slice(skip, skip + limit), total: changes.length }
  })
}
