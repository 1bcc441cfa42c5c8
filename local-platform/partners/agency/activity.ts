/*
 * Keeps an agency's activity log as records owned by the agency's account, and shows it to the
 * portal. Writers pass an entry to `logAgencyActivity`, or to `logAction`, which fills in the
 * actor from the signed-in caller. `showActivity` reads the entries back for one owner, newest
 * first, and turns the stored type into a label.
 */
import type { AgencyActivity } from '@protocol/partners/agency'
import { text } from '@/lib/language/text'
import { showInPieces } from '../../ground/inPieces'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { PortalCaller, StoredAgency } from './agencies'

const TYPE_LABELS = {
  member: text('Member'),
  communication: text('Communication'),
  support: text('Support'),
  billing: text('Billing'),
  security: text('Security'),
  system: text('System'),
}

interface Activity {
  type: keyof typeof TYPE_LABELS
  actionLabel: string
  actorName: string
  targetName: string
  summary: string
}

const ACTIVITY = recordKind<Activity>('agency-activity', [['ownerId', 'type']])

/**
 * Bounds the list only. With 6,000 entries the portal gets the newest 5,000, while `total` still
 * says 6,000.
 */
const MAX_SHOWN = 5_000

/** Adds a line to the agency's activity log. */
export function logAgencyActivity({ records }: Platform, { ownerId }: StoredAgency, entry: Activity): void {
  // `ownerId` comes after the spread, so the agency passed in decides whose log gets the line.
  records.of(ACTIVITY).create({ ...entry, ownerId })
}

/** The same for what somebody did in the portal. */
export const logAction = (
  platform: Platform,
  { caller, agency }: PortalCaller,
  entry: Omit<Activity, 'actorName'>,
) => logAgencyActivity(platform, agency, { ...entry, actorName: caller.user.name })

/** The newest entries; the counts are those of all. */
export async function showActivity(
  { records }: Platform,
  { ownerId }: StoredAgency,
): Promise<AgencyActivity> {
  const log = records.of(ACTIVITY)
  // Counts in the records instead of the shown list, so the limit does not distort it.
  const count = (type: Activity['type']) => log.count({ ownerId, type })
  return {
    activity: await showInPieces(
      log,
      { ownerId },
      ({ id, createdAt, type, actionLabel, actorName, targetName, summary }) => ({
        id,
        createdAt,
        typeLabel: TYPE_LABELS[type],
        actionLabel,
        actorName,
        targetName,
        summary,
      }),
      { descending: true, limit: MAX_SHOWN },
    ),
    counts: {
      total: log.count({ ownerId }),
      member: count('member'),
      billing: count('billing'),
      system: count('system'),
    },
  }
}
