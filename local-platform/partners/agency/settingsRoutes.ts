/*
 * Serves the settings of the agency portal: company, brand, domain, handoff mail, time zone and
 * uploaded pictures. For a save, `readCompany`, `readBrand` and `readDomain` check the request and
 * collect changes without storing them, then `saveSettings` writes everything in one transaction
 * and the route answers with a new overview. A domain passes through three steps in order: it is
 * saved, proved by `verifyDns` and secured by `generateSsl`. Saving a different name starts them
 * over.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { cutText, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { AGENCY_NOTIFICATIONS, type HandoffSenderDomainCheck } from '@protocol/partners/agency'
import {
  AGENCY_FAULTS,
  type BrandFault,
  findCompanyFault,
  findHandoffFault,
  isPortalDomain,
  LARGEST_LOGO_BYTES,
  normalizeAgencyColor,
  normalizeAgencyFont,
  validateAgencyBrandAsset,
} from '@/lib/agency/agencyBrand'
import { sanitizeBrandUrl } from '@/lib/branding/sanitizeBrandUrl'
import { text } from '@/lib/language/text'
import { resolveTimeZoneName } from '@/lib/time/timeZones'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { USERS } from '../../accounts/users/users'
import { bodyOf, type Fields, normalizeEmail } from '../../ground/http/fields'
import { badRequest, Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { contentTypeOf } from '../../services/files/fileTypes'
import { receiveUpload } from '../../services/files/receiveUpload'
import { HANDOFF_DEFAULTS, tellHandoffEmail } from '../../workspace/account/handoffEmail'
import { WORKSPACES } from '../../workspace/account/workspaces'
import { logAction } from './activity'
import {
  AGENCIES,
  type Agency,
  agencyOf,
  isKnownOutside,
  needAgency,
  needAgencyOfPatients,
  type PortalCaller,
  type StoredAgency,
} from './agencies'
import { publicHostOf, showOverview } from './overview'

const LONGEST_NAME = 120
const LONGEST_ADDRESS = 2048

/**
 * Takes the result of a check directly: `null` passes, and a fault becomes an error that names the
 * field.
 */
function refuse(fault: BrandFault | null): void {
  if (fault) throw badRequest(fault.message, { field: fault.field })
}

function readCompany(body: Fields, agency: Agency): Partial<Agency> {
  // Asks whether the field was sent, not whether it has a value. So an empty text is checked as a
  // new value, and only a missing field keeps the stored one.
  const sent = (field: string, stored: string) => (field in body.all ? body.text(field).trim() : stored)
  const companyName = cutText(sent('companyName', agency.name), LONGEST_NAME)
  const supportEmail = sent('supportEmail', agency.supportEmail)
  refuse(findCompanyFault({ companyName, supportEmail }))
  // A copy, so the agency that was passed in stays unchanged if a later check refuses the request.
  const emailNotifications = { ...agency.emailNotifications }
  for (const kind of AGENCY_NOTIFICATIONS) {
    // Anything but true or false is ignored and leaves that notification as it was.
    const isOn = recordOf(body.all.emailNotifications)[kind]
    if (typeof isOn === 'boolean') emailNotifications[kind] = isOn
  }
  return { name: companyName, supportEmail, emailNotifications }
}

function readBrand(body: Fields, agency: Agency): Partial<Agency> {
  // Holds only what the request names, so the update doesn't touch the rest.
  const brand: Partial<Agency> = {}
  for (const field of ['logoUrl', 'faviconUrl'] as const) {
    if (!(field in body.all)) continue
    const address = body.text(field).trim()
    // An empty address passes without a check and removes the picture.
    if (address && (address.length > LONGEST_ADDRESS || !sanitizeBrandUrl(address)))
      refuse({ field, message: text('Choose an image file to upload.') })
    brand[field] = address
  }
  if ('fontFamily' in body.all) brand.fontFamily = normalizeAgencyFont(body.all.fontFamily)
  if ('colors' in body.all) {
    brand.colors = { ...agency.colors }
    for (const field of ['primary', 'accent', 'sidebarBg'] as const) {
      // A colour that wasn't sent is taken from the agency, so a request with `primary` alone
      // keeps the other two. A value that can't be normalized is refused.
      brand.colors[field] = normalizeAgencyColor(recordOf(body.all.colors)[field] ?? agency.colors[field])
      if (!brand.colors[field]) refuse({ field, message: AGENCY_FAULTS.colors })
    }
  }
  return brand
}

/** A new domain is neither verified nor secured. */
function readDomain(platform: Platform, body: Fields, agency: Agency): Partial<Agency> {
  if (!('domain' in body.all)) return {}
  // `portal` and `Example.com` give `portal.example.com`. Without a prefix the empty part is
  // dropped, so no dot is left in front.
  const parts = [body.text('subdomainPrefix').trim(), body.text('domain').trim()]
  const domain = parts.filter(Boolean).join('.').toLowerCase()
  // The platform's own host can't become the portal of one agency.
  if (!isPortalDomain(domain) || domain === publicHostOf(platform))
    refuse({ field: 'domain', message: AGENCY_FAULTS.domain })
  // Saving the same name again changes nothing, so a verified domain keeps its state.
  return domain === agency.domain ? {} : { domain, domainVerified: false, sslActive: false }
}

/**
 * Fields that the request doesn't name stay as they are. When a colleague leaves, their addresses
 * are replaced, and a page that was opened before must not put them back.
 */
function saveHandoff(platform: Platform, agency: StoredAgency, sent: unknown) {
  const { records } = platform
  const { id, ownerId } = agency
  const before = records.of(HANDOFF_DEFAULTS).find({ ownerId })
  // Later spreads win: first the stored sender, then the stored defaults, then what was sent. A
  // request with `senderName` alone keeps both addresses, while an empty text that was sent
  // replaces the stored value.
  const { defaultEmail, allowDoctorOverride, senderName, senderEmail, replyToEmail } = {
    ...agency.handoffSender,
    defaultEmail: before?.email,
    allowDoctorOverride: before?.isLocked !== true,
    ...recordOf(sent),
  }
  const handoffSender = {
    senderName: trimmedTextOf(senderName),
    senderEmail: normalizeEmail(textOf(senderEmail)),
    replyToEmail: normalizeEmail(textOf(replyToEmail)),
  }
  const email = normalizeEmail(textOf(defaultEmail))
  // Only a real `true` allows the override. Any other value that is sent locks the address.
  const isLocked = allowDoctorOverride !== true
  refuse(findHandoffFault({ ...handoffSender, defaultEmail: email, allowDoctorOverride: !isLocked }))
  records.of(AGENCIES).update(id, { handoffSender })
  // Compares with the record read at the start. No record and an empty address count as the same,
  // so nobody is told about that.
  if (email !== (before?.email ?? '')) tellHandoffEmail(platform, ownerId, email)
  // Removing first keeps one record for each owner, whether or not there was one before.
  records.of(HANDOFF_DEFAULTS).removeWhere({ ownerId })
  records.of(HANDOFF_DEFAULTS).create({ ownerId, email, isLocked })
}

function saveTimezone({ records }: Platform, { ownerId }: StoredAgency, name: string) {
  const timezone = resolveTimeZoneName(name)
  if (!timezone) throw badRequest('Choose a time zone from the list.', { field: 'timezone' })
  const workspaces = records.of(WORKSPACES)
  // An owner without a workspace record gets one here, so that the time zone has a place.
  workspaces.update((workspaces.find({ ownerId }) ?? workspaces.create({ ownerId })).id, { timezone })
}

/**
 * `supportEmail` and the notifications are missing here, so a save of those alone is logged as
 * `Settings updated`.
 */
const BRAND_FIELDS = ['companyName', 'logoUrl', 'faviconUrl', 'fontFamily', 'colors']

/**
 * The first match decides: a save with a domain and new colours is logged as a domain only.
 */
function describeSave({ all }: Fields, { name, domain }: Agency) {
  if ('domain' in all) return { actionLabel: text('Domain saved'), summary: domain }
  if (BRAND_FIELDS.some((field) => field in all))
    return { actionLabel: text('Branding updated'), summary: name }
  if ('telehealthHandoff' in all)
    return {
      actionLabel: text('Handoff email updated'),
      summary: trimmedTextOf(recordOf(all.telehealthHandoff).defaultEmail) || name,
    }
  return { actionLabel: text('Settings updated'), summary: name }
}

/** Changes what the request names and nothing else; one refused value leaves all as it was. */
function saveSettings(platform: Platform, visit: PortalCaller, body: Fields): StoredAgency {
  const { agency } = visit
  // These checks run before anything is written. Those for handoff and time zone come inside the
  // transaction, after the first update, so their errors rely on it to undo that update.
  const changes = {
    ...readCompany(body, agency),
    ...readBrand(body, agency),
    ...readDomain(platform, body, agency),
  }
  return platform.records.transaction(() => {
    const saved = platform.records.of(AGENCIES).update(agency.id, changes)
    if ('telehealthHandoff' in body.all) saveHandoff(platform, agency, body.all.telehealthHandoff)
    if ('timezone' in body.all) saveTimezone(platform, agency, body.text('timezone'))
    logAction(platform, visit, { type: 'system', targetName: saved.name, ...describeSave(body, saved) })
    // Read again, because `saveHandoff` may have changed the agency after `saved` was returned.
    return agencyOf(platform, agency.ownerId)
  })
}

/** A domain belongs to the first agency that proves it. Saving its name doesn't reserve it. */
function verifyDns(platform: Platform, visit: PortalCaller) {
  const agencies = platform.records.of(AGENCIES)
  const { id, domain } = visit.agency
  if (!domain) throw new Refusal(409, text('Save a portal domain first.'))
  if (!isKnownOutside(domain))
    throw new Refusal(409, text('The DNS record was not found. It can take a while until a new one is seen.'))
  // If no agency has proved the domain, the fallback is the caller's own id and the check passes.
  // It also passes when the caller itself is found, so verifying twice does no harm.
  if ((agencies.find({ domain, domainVerified: true })?.id ?? id) !== id)
    throw new Refusal(409, text('This domain belongs to another agency.'))
  agencies.update(id, { domainVerified: true })
  logAction(platform, visit, {
    type: 'security',
    actionLabel: text('Domain verified'),
    targetName: domain,
    summary: domain,
  })
}

function generateSsl(platform: Platform, visit: PortalCaller) {
  // `sslActive` is read before the update, so the notice goes out when the certificate is first
  // switched on for a domain, not when the step is repeated.
  const { id, ownerId, domain, domainVerified, sslActive } = visit.agency
  if (!domainVerified) throw new Refusal(409, text('Verify the DNS record first.'))
  platform.records.of(AGENCIES).update(id, { sslActive: true })
  // The owner is told, because everybody who controls the domain could read what members type
  // there.
  if (!sslActive)
    sendSecurityNotice(platform, platform.records.of(USERS).need(ownerId), {
      subject: 'Your portal has a new domain',
      lines: [
        `Your members now sign in and set new passwords at ${domain}.`,
        'If that domain is not yours, change it in the settings of your portal at once.',
      ],
    })
  logAction(platform, visit, {
    type: 'security',
    actionLabel: text('Certificate generated'),
    targetName: domain,
    summary: domain,
  })
}

function checkSenderDomain(
  platform: Platform,
  { handoffSender: { senderEmail } }: Agency,
): HandoffSenderDomainCheck {
  // Without a sender address the domain is empty, and the answer then lists no records.
  const domain = senderEmail.split('@')[1] ?? ''
  const valid = isKnownOutside(domain)
  const ownHost = publicHostOf(platform)
  // Both entries share the result of one lookup of the domain, so they are valid or pending
  // together.
  const records = [
    { key: 'spf', type: 'TXT', host: domain, value: `v=spf1 include:mail.${ownHost} ~all`, valid },
    { key: 'dkim', type: 'CNAME', host: `halvo._domainkey.${domain}`, value: `dkim.${ownHost}`, valid },
  ]
  return {
    senderEmail,
    ...(valid ? { status: 'Verified' } : { status: 'Pending', reason: 'dns_pending' }),
    defaultFromEmail: platform.settings.SUPPORT_EMAIL ?? '',
    records: domain ? records : [],
  }
}

async function receiveBrandAsset(platform: Platform, request: FastifyRequest) {
  const { files } = platform
  // The caller's rights are checked here, before the upload is received.
  const rules = {
    field: 'file',
    ownerId: needAgency(platform, request).agency.ownerId,
    largestBytes: LARGEST_LOGO_BYTES + 1,
  }
  const upload = await receiveUpload(request, files, rules)
  const [file, ...surplus] = upload.files
  // The type is derived from the file's name, and the kind comes from the form's fields.
  const fault = validateAgencyBrandAsset(
    file && { ...file, type: contentTypeOf(file.name) },
    upload.fields.kind ?? '',
  )
  // The uploaded files are removed again if they aren't used: all of them after a fault, otherwise
  // those after the first.
  for (const unwanted of fault ? upload.files : surplus) files.remove(unwanted)
  if (fault || !file) throw badRequest(fault)
  // A path, so that the picture is the page's own on every domain.
  return { success: true, data: { file_url: new URL(files.urlOf(file)).pathname } }
}

/** An agency's settings, brand and domain. */
export function settingsRoutes(api: FastifyInstance, platform: Platform) {
  api.patch('/agency/settings', async (request) => {
    const body = bodyOf(request)
    // The mailbox for the clinics' requests gives access to visits, so changing it needs more
    // rights.
    const needVisit = 'telehealthHandoff' in body.all ? needAgencyOfPatients : needAgency
    const visit = needVisit(platform, request)
    const agency = saveSettings(platform, visit, body)
    // Announced after the transaction, so that whoever reads the agency in response finds the new
    // values.
    platform.events.announce('record.updated', agency.ownerId, { kind: AGENCIES.name, id: agency.id })
    // `visit` still holds the agency from before the save, so it is replaced for the answer.
    return { success: true, data: await showOverview(platform, { ...visit, agency }) }
  })

  for (const [step, take] of [
    ['verify-dns', verifyDns],
    ['generate-ssl', generateSsl],
  ] as const) {
    api.post(`/agency/settings/${step}`, (request) => {
      // The agency is read inside the transaction, so the step decides on the same state that it
      // changes, and its update and log entry belong together.
      platform.records.transaction(() => take(platform, needAgency(platform, request)))
      return { success: true }
    })
  }

  api.get('/agency/settings/handoff-sender-domain', (request) => ({
    success: true,
    data: checkSenderDomain(platform, needAgency(platform, request).agency),
  }))

  api.post('/agency/brand-assets', (request) => receiveBrandAsset(platform, request))
}
