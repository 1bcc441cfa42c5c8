import type { Family } from '../platform'
import { announcementEditorRoutes } from './announcements/editorRoutes'
import { staffRoutes } from './guard/staffRoutes'
import { overviewRoutes } from './overview/overviewRoutes'
import { pellixRoutes } from './pellix/pellixRoutes'
import { mfaHelpRoutes } from './queues/mfaHelpRoutes'
import { ticketRoutes } from './queues/ticketRoutes'
import { seedStaff } from './seedStaff'
import { accessRoutes } from './users/accessRoutes'
import { userRoutes } from './users/userRoutes'
import { visitRoutes } from './visits/visitRoutes'

/** They get the guarded routes only, so none can forget the role check or the audit log. */
const SUBJECTS = [
  overviewRoutes,
  userRoutes,
  accessRoutes,
  visitRoutes,
  ticketRoutes,
  mfaHelpRoutes,
  announcementEditorRoutes,
  pellixRoutes,
]

/** What the platform's own people do, below `/admin/platform`. */
export const staffFamily: Family = {
  routes(api, platform) {
    const routes = staffRoutes(api, platform)
    for (const addRoutes of SUBJECTS) addRoutes(routes, platform)
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) platform.records.together(() => seedStaff(platform, hostId))
  },
}
