import type { FastifyInstance } from 'fastify'
import type { Server as SocketServer } from 'socket.io'
import type { BuildSettings } from '@protocol/buildSettings'
import type { HumanCheckMood } from './accounts/human-check/moods'
import type { Callers } from './accounts/users/callers'
import type { SignIns } from './accounts/users/signIns'
import type { ActivityLog } from './ground/activityLog'
import type { Clock } from './ground/clock'
import type { DueWork } from './ground/dueWork'
import type { EventBus } from './ground/events'
import type { Faults } from './ground/faults'
import type { Outbox } from './ground/outbox'
import type { Records } from './ground/storage/records'
import type { Repeats } from './ground/storage/repeats'
import type { Seals } from './ground/storage/seals'
import type { SessionParts } from './ground/storage/sessionParts'
import type { FileStore } from './services/files/fileStore'

/** What every family gets to work with. */
export interface Platform {
  /** Where pages, API and sockets are reached; known once the server listens. */
  readonly origin: string
  /** The settings of the pages. What a setting closes for pages, the platform refuses, too. */
  readonly settings: BuildSettings
  /** How the human check of the account doors behaves while no test asks for something else. */
  readonly humanCheck: HumanCheckMood
  /** Whether webhooks may call this machine. Its other ports may belong to any program. */
  readonly hasLocalWebhooks: boolean
  readonly clock: Clock
  readonly records: Records
  readonly sessionParts: SessionParts
  /** Work that must follow a stored fact, also after a crash. */
  readonly due: DueWork
  readonly events: EventBus
  readonly outbox: Outbox
  readonly repeats: Repeats
  readonly seals: Seals
  readonly faults: Faults
  readonly log: ActivityLog
  readonly signIns: SignIns
  readonly callers: Callers
  readonly files: FileStore
  readonly sockets: SocketServer
}

export interface Seed {
  /** The owner of all that is seeded. */
  hostId: string
  /** Whether to seed the many extra records for checks by hand, too. */
  isForChecks: boolean
}

/**
 * One subject of the platform: its routes below `/api`, and the records that a new installation has
 * of it.
 */
export interface Family {
  routes?: (api: FastifyInstance, platform: Platform) => void
  seed?: (platform: Platform, seed: Seed) => void | Promise<void>
}
