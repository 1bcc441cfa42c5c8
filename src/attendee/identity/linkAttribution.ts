/*
 * Records that an attendee came by a co-host's link. The link and its co-host are looked up first,
 * then the click is stored and counted, and the result is kept in the browser. Only then is the
 * join credited, because the crediting step reads its data back from storage. Failures are logged
 * and not passed on to the caller.
 */
import { numberOf, textOf } from '@protocol/fields'
import { EntityClient } from '@/lib/api/entityClient'
import { logger } from '@/lib/logging/logger'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'

/** Whose link brought this attendee, and by which click. */
interface AttributionData {
  cohostId: string
  cohostName: string
  cohostEmail: string
  linkId: string
  meetingId: string
  attributionCode: string
  /**
   * Ties the credit to the stored click. Its presence also tells that the tab's own record can be
   * used.
   */
  linkClickId: string
  /**
   * Made anew for each tracked click, not the id of a webinar session.
   */
  sessionId: string
  timestamp: string
}

const STORAGE_KEY = 'attribution_data'
/**
 * Used for the age check of the device's copy and also sent along with each attribution.
 */
const WINDOW_HOURS = 24

const links = new EntityClient('AttributionLink')

/**
 * The time in milliseconds plus up to nine random base-36 characters; slice(2) drops the leading
 * "0.".
 */
const newAttributionSessionId = () => `session_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`

function detectDeviceType(userAgent: string): 'tablet' | 'mobile' | 'desktop' {
  // Tablets have to be tested first, because the phone pattern also matches "Android". An Android
  // agent with "Mobile" after it fails the lookahead and becomes "mobile"; one without it counts
  // as "tablet".
  if (/tablet|ipad|playbook|silk|android(?!.*mobi)/i.test(userAgent)) return 'tablet'
  const isPhone = /Mobile|Android|iPhone|iPod|BlackBerry|Kindle|hpwOS|webOS|Opera M(?:obi|ini)/.test(
    userAgent,
  )
  return isPhone ? 'mobile' : 'desktop'
}

/**
 * Writes the same record to both storages with a fresh timestamp. A later link overwrites an
 * earlier one, so the last click gets the credit.
 */
function saveAttributionData(data: Omit<AttributionData, 'timestamp'>): void {
  const stored = JSON.stringify({ ...data, timestamp: new Date().toISOString() })
  for (const storage of ['sessionStorage', 'localStorage'] as const)
    writeStorageItem(storage, STORAGE_KEY, stored)
}

/** Holds for the whole life of the tab that the link was opened in, and for a day in others. */
function readAttributionData(): AttributionData | null {
  const ofTab = readStoredRecord('sessionStorage', STORAGE_KEY)
  const ofDevice = readStoredRecord('localStorage', STORAGE_KEY)
  // 24 × 3,600,000 is 86,400,000 ms, and exactly that age still counts. A timestamp that can't be
  // parsed gives NaN, which makes the comparison false, so a missing record is never recent.
  const isRecent = Date.now() - Date.parse(textOf(ofDevice.timestamp)) <= WINDOW_HOURS * 3_600_000
  // The tab's record wins without an age check. The device's copy is used only if the tab has none
  // and the copy is recent.
  const data = ofTab.linkClickId ? ofTab : isRecent && ofDevice
  return data ? (data as unknown as AttributionData) : null
}

/** Credits the co-host whose link brought this attendee with something they did. */
async function recordAttribution(actionType: string, actionValue?: number, actionDetails?: string) {
  const data = readAttributionData()
  // Without a usable record there is nobody to credit, and that isn't an error.
  if (!data) return
  const attribution = {
    cohost_id: data.cohostId,
    meeting_id: data.meetingId,
    action_type: actionType,
    action_value: actionValue ?? null,
    action_details: actionDetails ?? null,
    attribution_window_hours: WINDOW_HOURS,
    link_click_id: data.linkClickId,
    session_id: data.sessionId,
    attendee_email: null,
  }
  await new EntityClient('Attribution')
    .create(attribution)
    .catch((error: unknown) => logger.error('Failed to create attribution:', error))
}

/**
 * Returns the two ids that the saved record needs. If a request fails here, the error goes to
 * trackLinkAttribution, and nothing is saved or credited.
 */
async function trackLinkClick(linkId: string, cohostId: string, clicksBefore: number) {
  const sessionId = newAttributionSessionId()
  const click = await new EntityClient('LinkClick').create({
    link_id: linkId,
    cohost_id: cohostId,
    ip_hash: null,
    device_type: detectDeviceType(navigator.userAgent),
    user_agent: navigator.userAgent,
    referrer: document.referrer,
    clicked_at: new Date().toISOString(),
    session_id: sessionId,
    registration_device: getRegistrationDeviceId(),
    converted: false,
  })
  await links.update(linkId, { total_clicks: clicksBefore + 1 })
  // Takes _id if it holds text and id otherwise.
  return { linkClickId: textOf(click._id) || click.id, sessionId }
}

/** Counts a visit by a co-host's link. The attendee can watch even if that fails. */
export async function trackLinkAttribution(meetingId: string, shortCode: string): Promise<void> {
  try {
    const [link] = await links.filter({ meeting_id: meetingId, short_code: shortCode })
    // An unknown code or a missing co-host ends the tracking before any click is stored.
    if (!link) return
    const [cohost] = await new EntityClient('CoHost').filter({ id: link.cohost_id })
    if (!cohost) return
    saveAttributionData({
      ...(await trackLinkClick(link.id, cohost.id, numberOf(link.total_clicks))),
      cohostId: cohost.id,
      cohostName: textOf(cohost.user_name),
      cohostEmail: textOf(cohost.user_email),
      linkId: link.id,
      meetingId,
      attributionCode: shortCode,
    })
    // Has to follow the save, since it finds the co-host in storage. It logs a failed request
    // itself.
    await recordAttribution('join')
  } catch (error) {
    logger.error('Attribution tracking failed:', error)
  }
}
