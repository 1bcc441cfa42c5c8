/*
 * Lets owners set how a recording is shared, and serves the recording, its words and its download
 * to whoever has the link. The visitors' routes all pass through `openLink`, which turns the token
 * into a recording or throws. It is their only check of access, so a new route under the link has
 * to call it too. A token is either the recording's own or that of a view-only link, which brings
 * its own settings in place of the owner's.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { bodyOf, type Fields, queryOf, type IdRequest } from '../../ground/http/fields'
import { openKeptVisits } from '../../ground/http/keptVisits'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { badRequest, forbidden, notFound, Refusal } from '../../ground/refusal'
import { whiteLabelOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { changeRecording } from './changeRecording'
import { sendGuardedFile } from './files/guardedFiles'
import {
  hasSameGuests,
  isShared,
  listParts,
  mayWatchByLink,
  needRecording,
  recordingRoleOf,
  shareOf,
} from './recordingAccess'
import { RECORDING_VIEWS, RECORDINGS, type ShareSettings, type StoredRecording } from './recordingRecords'
import { showRecording, showToWatcher } from './showRecording'
import { endViewOnlyLinks, findByViewOnlyLink } from './viewOnlyLinks'
import { WORD_ANSWERS } from './words/wordRoutes'

type LinkRequest = FastifyRequest<{ Params: { token: string; part?: string } }>

/** A link that is unknown, private or expired gets the same answer. */
const noSuchLink = () =>
  notFound('This recording is not available. Its link may have expired or been turned off.')

/**
 * The recording behind a share link, if the caller may see it. Each part of a recording has its own
 * link.
 */
function openLink(platform: Platform, request: LinkRequest) {
  const { token } = request.params
  const linked = platform.records.of(RECORDINGS).find({ shareToken: token })
  // The view-only links are searched only if no recording has this token itself.
  const viewOnly = linked ? null : findByViewOnlyLink(platform, { token })
  if (viewOnly) {
    const { recording, linkId: viewOnlyLinkId } = viewOnly
    // Nobody is looked up here, so even the owner counts as a plain visitor. The recording is a
    // copy whose settings forbid downloads, and other parts of the session stay out of reach.
    return { caller: null, recording, parts: [recording], isOwner: false, viewOnlyLinkId }
  }
  if (!linked) throw noSuchLink()
  const caller = platform.callers.find(request)
  if (!mayWatchByLink(platform, caller, linked)) {
    // Only a link that is really shared may reveal that signing in would help. Otherwise the
    // answer is the same as for an unknown token.
    if (!isShared(platform, linked)) throw noSuchLink()
    throw new Refusal(401, 'Sign in to watch this recording.', { code: 'SIGN_IN_REQUIRED' })
  }
  // The other parts of the session appear only if they have the same guests as the linked one and
  // this caller may watch them by link as well.
  const parts = listParts(platform, linked).filter(
    (part) => hasSameGuests(part, linked) && mayWatchByLink(platform, caller, part),
  )
  // The part in the path wins, then `recordingId` from the query, then the linked recording. An
  // empty query value counts as none, hence `||`.
  const partId = request.params.part ?? (queryOf(request).text('recordingId') || linked.id)
  // Searched only among the permitted parts, so an id from elsewhere is refused like an unknown
  // link.
  const recording = parts.find(({ id }) => id === partId)
  if (!recording) throw noSuchLink()
  return { caller, recording, parts, isOwner: caller?.user.id === recording.ownerId }
}

/** Null if the same person has watched it before. */
function countView({ records, events }: Platform, recording: StoredRecording, viewerId: string) {
  const { id: recordingId, ownerId, viewCount, eventId } = recording
  // Only a digest of the viewer's id is stored, which is enough to recognize a second visit.
  const view = { recordingId, viewer: digestOf(viewerId) }
  const views = records.of(RECORDING_VIEWS)
  if (views.count(view) > 0) return null
  // The view and the counter change together. If only one were written, the count would no longer
  // match the stored views.
  records.transaction(() => {
    views.create({ ...view, ownerId })
    records.of(RECORDINGS).update(recordingId, { viewCount: viewCount + 1 })
  })
  // Announced after the transaction, so listeners find the view already stored. `webinarId` is
  // null for a recording without an event.
  events.announce('replay.viewed', ownerId ?? '', { recordingId, webinarId: eventId })
  return view
}

/** A day without a time counts to its end. */
function readExpiry(sent: string): string | null {
  // An empty value removes the date, and the link then has no end of its own.
  if (!sent) return null
  // The end of the day is taken in UTC, at 23:59:59.999. A value with a time is parsed as it was
  // sent.
  const time = Date.parse(/^\d{4}-\d\d-\d\d$/.test(sent) ? `${sent}T23:59:59.999Z` : sent)
  if (Number.isNaN(time)) throw badRequest('The expiration date cannot be read.')
  return new Date(time).toISOString()
}

/**
 * `shown` is what the page has read of the stored settings. It also sends back a date that nobody has changed: whole,
 * or only its day.
 */
function readShareSettings(body: Fields, stored: ShareSettings, shown: ShareSettings): ShareSettings {
  const sentDate = body.text('expiresAt')
  // A page may send back just the first ten characters of the shown date, which `startsWith`
  // accepts as unchanged. An empty text needs its own test, because every string starts with it:
  // it is unchanged only if no date was shown.
  const isShownDate = sentDate ? shown.expiresAt?.startsWith(sentDate) : shown.expiresAt === null
  const isNewDate = 'expiresAt' in body.all && !isShownDate
  // A switch that the request leaves out keeps its stored value, so a page can send a single one.
  const flag = (name: 'isPublic' | 'requiresAuth' | 'allowDownload') =>
    name in body.all ? body.flag(name) : stored[name]
  // The date is touched only if it is new. Otherwise a date that was merely shown would be stored
  // as if the owner had chosen it.
  return {
    ...stored,
    isPublic: flag('isPublic'),
    requiresAuth: flag('requiresAuth'),
    allowDownload: flag('allowDownload'),
    ...(isNewDate && { expiresAt: readExpiry(sentDate), isDateChosen: true }),
  }
}

/** The owner's switches for a recording's link, and all that the link opens. */
export function shareRoutes(api: FastifyInstance, platform: Platform) {
  const keepVisit = openKeptVisits(platform)

  api.put('/recording/:id/share', (request: IdRequest) => {
    const { recording, caller } = needRecording(platform, request, 'change')
    const body = bodyOf(request)
    // The new settings build on the stored ones, while `shareOf` supplies what the page was shown,
    // for comparing the date.
    const share = readShareSettings(body, recording.share, shareOf(platform, recording))
    // An existing token is kept, so links that were already sent go on working when the settings
    // change.
    const shareToken = recording.shareToken ?? newSecret()
    const changed = changeRecording(platform, recording.id, { share, shareToken })
    // An empty request only returns the link and changes nothing.
    if ('isPublic' in body.all || body.flag('endsSupportLinks')) endViewOnlyLinks(platform, recording.id)
    return { success: true, shareToken, recording: showRecording(platform, changed, caller) }
  })

  api.get('/recording/share/:token', OPEN_TO_VISITORS, (request: LinkRequest) => {
    const { caller, recording, parts, isOwner, viewOnlyLinkId } = openLink(platform, request)
    // Chosen by the client. Without it the recording is shown all the same, but no view is
    // counted.
    const viewerId = queryOf(request).text('viewerId')
    // The host and her colleagues are no audience.
    const isOfTeam = caller !== null && recordingRoleOf(platform, caller, recording) !== null
    // The view is counted in a callback, so `keepVisit` decides whether it runs at all.
    if (viewerId && !isOfTeam) keepVisit(request, () => countView(platform, recording, viewerId))
    const show = (part: StoredRecording) =>
      showToWatcher(platform, part, { caller, isByLink: true, viewOnlyLinkId })
    const ownerBrand = whiteLabelOf(platform, recording.ownerId ?? '')
    return { success: true, recording: show(recording), allParts: parts.map(show), isOwner, ownerBrand }
  })

  const answers = {
    ...WORD_ANSWERS,
    // Stands after the spread to replace the `chat` answer there. Watchers by link don't get the
    // messages marked `isOfHosts`; the other answers stay as they are.
    chat(ground: Platform, recording: StoredRecording) {
      const { messages, ...answer } = WORD_ANSWERS.chat(ground, recording)
      return { ...answer, messages: messages.filter(({ isOfHosts }) => !isOfHosts) }
    },
  }
  // Each entry becomes a route that visitors can reach, so whatever is added to `WORD_ANSWERS` is
  // open to holders of a link at once.
  for (const [path, answer] of Object.entries(answers)) {
    api.get(`/recording/share/:token/${path}`, OPEN_TO_VISITORS, (request: LinkRequest) =>
      answer(platform, openLink(platform, request).recording),
    )
  }

  api.get('/recording/share/:token/download/:part?', OPEN_TO_VISITORS, (request: LinkRequest, reply) => {
    const { recording, isOwner } = openLink(platform, request)
    // The switch of the chosen part counts, not that of the linked recording. Owners may download
    // even when it is off, but not through a view-only link, where `isOwner` is false.
    if (!recording.share.allowDownload && !isOwner)
      throw forbidden('Downloads are turned off for this recording.')
    return sendGuardedFile(platform, reply, recording.file?.key, recording.name)
  })
}
