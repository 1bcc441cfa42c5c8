import { accountsFamily } from './accounts/accountsFamily'
import { announcementsFamily } from './announcements/announcementsFamily'
import { entitiesFamily } from './entities/entitiesFamily'
import { filesFamily } from './files/filesFamily'
import { integrationsFamily } from './integrations/integrationsFamily'
import { liveFamily } from './live/liveFamily'
import { mediaFamily } from './media/mediaFamily'
import type { Family } from './platform'
import { roomsFamily } from './rooms/roomsFamily'

/** Everything that the platform answers. They are seeded in this order. */
export const FAMILIES: readonly Family[] = [
  accountsFamily,
  announcementsFamily,
  roomsFamily,
  liveFamily,
  mediaFamily,
  filesFamily,
  integrationsFamily,
  entitiesFamily,
]
