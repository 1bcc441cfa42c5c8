import { readWebinarSettings, writeWebinarSettings } from '@/public/model/webinar/settingCopies'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { inPieces, listInPieces } from '../../ground/inPieces'
import { noneOf } from '../../ground/storage/conditions'
import { mergeSpellings } from '../../ground/storage/spellings'
import type { Platform } from '../../platform'
import { sessionsIn } from '../eventRecords'

/** Sessions are read and written so many at a time: a clinic's host may have thousands. */
const PIECE = 20

const NOT_OVER = { anyOf: [{ status: noneOf(['completed', 'cancelled']) }, { recurringEvent: true }] }

/**
 * When hosts change their name, planned sessions get the new one. Guests read it in each mail, and
 * meetings have no field to change it.
 */
export function followHostNames(platform: Platform) {
  const sessions = sessionsIn(platform)
  platform.events.follow('account.renamed', 'host-names', async ({ ownerId: userId, data: { before } }) => {
    const user = platform.records.of(USERS).get(userId)
    const places = platform.records.of(TEAM_MEMBERS).list({ userId, status: 'active' })
    for (const ownerId of new Set([userId, ...places.map((place) => place.ownerId ?? '')])) {
      const planned = await listInPieces(sessions, { ownerId, ...NOT_OVER })
      const ids = planned.map(({ id }) => id)
      await inPieces(ids, PIECE, (piece) => {
        for (const session of sessions.getAll(piece)) {
          const { host_name, host_email, emailFromName } = readWebinarSettings(session)
          if (!user || host_name !== before || host_email.toLowerCase() !== user.email) continue
          const names = {
            host_name: user.name,
            ...(emailFromName === before && { emailFromName: user.name }),
          }
          sessions.update(session.id, mergeSpellings(writeWebinarSettings({}, names, session), session))
        }
        return []
      })
    }
  })
}
