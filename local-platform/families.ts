import { accounts } from './accounts/family'
import { announcements } from './announcements/family'
import { entities } from './entities/family'
import { files } from './files/family'
import { integrations } from './integrations/family'
import type { Family } from './platform'
import { rooms } from './rooms/family'

/** Everything that the platform answers. They are seeded in this order. */
export const FAMILIES: readonly Family[] = [accounts, announcements, rooms, files, integrations, entities]
