/*
 * Builds the shared services over one data folder and hands them out as a single `Platform`, with
 * `setOrigin` and `close` beside it. The order of construction matters: the database comes first,
 * then the clock and the records, and nearly everything after is given these two. The server's
 * address is known later than the services, so they read it through getters and closures over
 * `origin`, which stays empty until `setOrigin` is called.
 */
import type { Server } from 'node:http'
import type { BuildSettings } from '@protocol/buildSettings'
import { Callers } from './accounts/users/callers'
import { SignIns } from './accounts/users/signIns'
import { Tokens } from './accounts/users/tokens'
import { isSeeded } from './demoHost'
import { ActivityLog } from './ground/activityLog'
import { Clock } from './ground/clock'
import { DueWork } from './ground/dueWork'
import { EventBus } from './ground/events'
import { Faults } from './ground/faults'
import { Outbox } from './ground/outbox'
import { openSockets } from './ground/sockets/openSockets'
import { openDatabase } from './ground/storage/database'
import { needInstallationSecret } from './ground/storage/installationSecret'
import { Records } from './ground/storage/records'
import { Repeats } from './ground/storage/repeats'
import { SEAL_SECRET, Seals } from './ground/storage/seals'
import { SessionParts } from './ground/storage/sessionParts'
import type { Platform } from './platform'
import { FileStore } from './services/files/fileStore'

interface GroundOptions extends Pick<Platform, 'humanCheck' | 'hasLocalWebhooks'> {
  dataFolder: string
  settings: (origin: string) => BuildSettings
  aheadMs: number
}

/** Opens what all families stand on, in one data folder. */
export function openGround(
  server: Server,
  { dataFolder, settings, humanCheck, hasLocalWebhooks, aheadMs }: GroundOptions,
) {
  const database = openDatabase(dataFolder)
  const clock = new Clock(aheadMs)
  const records = new Records(database, clock)
  // Set afterwards because the two need each other: `Records` takes the clock in its constructor.
  clock.around = (run) => records.lasting(run)
  if (isSeeded({ records })) needInstallationSecret(dataFolder, SEAL_SECRET)
  const due = new DueWork(records, clock)
  const events = new EventBus({ records, due, isoNow: clock.isoNow })
  const faults = new Faults()
  const log = new ActivityLog()
  const signIns = new SignIns({ records, clock, events, tokens: new Tokens(dataFolder) })
  const seals = new Seals(dataFolder)
  let origin = ''
  const platform: Platform = {
    get origin() {
      return origin
    },
    // Worked out at each read, so settings follow a change of `origin`.
    get settings() {
      return settings(origin)
    },
    humanCheck,
    hasLocalWebhooks,
    clock,
    records,
    sessionParts: new SessionParts(database, records),
    due,
    events,
    faults,
    log,
    signIns,
    outbox: new Outbox({ records, due, dataFolder }),
    repeats: new Repeats({ database, records, seals, clock }),
    seals,
    callers: new Callers({ records, signIns, clock, events }),
    files: new FileStore({ dataFolder, records, origin: () => origin }),
    sockets: openSockets(server, { records, signIns, events, log, faults, clock }),
  }
  platform.outbox.filesSent.subscribe((key) => platform.files.keepForMail(key))
  return {
    platform,
    /**
     * Records hold whole addresses of files, so these are rewritten when the server's address
     * changes.
     */
    setOrigin(current: string) {
      // The address of the last run, kept in the records. If it ended in port 4000 and the server
      // now has 5000, stored file addresses move to 5000; on a first run there is nothing to move.
      const former = records.fact('origin')
      if (former !== current) {
        // One transaction, so the remembered address cannot get ahead of the addresses it
        // describes.
        records.transaction(() => {
          if (former) records.moveAddresses(`${former}/api/files/`, `${current}/api/files/`)
          records.setFact('origin', current)
        })
      }
      origin = current
    },
    close() {
      // Clock and due work stop first, because their work uses the database closed below.
      clock.stop()
      due.close()
      // The file alone then holds everything, so that it can be copied.
      database.exec('PRAGMA wal_checkpoint(TRUNCATE)')
      database.close()
    },
  }
}
