import { isDeepStrictEqual } from 'node:util'
import { cutText, listOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { isDesignerElement } from '@/elements/records/designed/liveElementDesign'
import { type LeadCapturePayload, readLeadCapture } from '@/elements/records/lead-form/leadCapture'
import type { LeadReward } from '@/elements/records/lead-form/leadReward'
import { askedFields, validateLeadForm } from '@/elements/records/lead-form/validateLeadForm'
import { dueKind } from '../../ground/dueWork'
import { normalizeEmail } from '../../ground/http/fields'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, notFound, Refusal, tooLarge } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Platform } from '../../platform'
import { deliverWebhook, openReceivers, RETRY_WAITS_MS } from '../../services/webhooks/deliverWebhook'
import { isRestingWebhook } from './needKnownWebhook'

const MAX_ANSWERS = 50
/** The limit for all answers of one person together. */
const LONGEST_ANSWERS = 20_000
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/

type Answer = string | number | boolean | string[]

/** The answers that somebody has given in a form on stage. */
export interface Lead {
  source: 'lead_capture'
  leadCaptureId: string
  leadCaptureName: string
  leadCaptureType: string
  meetingId: string
  roomId: string
  sessionId: string
  participantId: string
  participantName: string
  formData: Record<string, Answer>
  consentGiven: boolean
  /** What the form asked them to agree to. Missing if it asked for nothing. */
  consentText?: string
  webhookUrl?: string
  webhookSent?: boolean
  /** The result of the latest delivery to GoHighLevel, and its time. */
  ghlDeliveryStatus?: 'sent' | 'pending' | 'failed' | 'skipped' | 'not_configured'
  ghlAskedAt?: string
  /** In seconds. */
  timeInSession?: number
  questionsAsked?: number
  engagementScore?: number
  /** The email address, or else the person's id. */
  signer: string
  /**
   * The offer for which they signed up. One form can have several offers over time. Missing in
   * leads of earlier versions.
   */
  offer?: string
  /** Filled in when the session had ended. */
  isLate?: boolean
}

export const LEADS = recordKind<Lead>('lead', [
  ['leadCaptureId', 'sessionId', 'signer'],
  'signer',
  ['roomId', 'createdAt'],
])

function readAnswer(value: unknown): Answer {
  if (typeof value === 'boolean' || typeof value === 'number') return value
  if (!Array.isArray(value)) return cutText(trimmedTextOf(value), 2_000)
  return listOf(value)
    .slice(0, MAX_ANSWERS)
    .map((choice) => cutText(textOf(choice), 200))
}

function readAnswers(sent: unknown): Lead['formData'] {
  const answers = Object.entries(recordOf(sent))
    .slice(0, MAX_ANSWERS)
    .map(([name, value]) => [cutText(name, 100), readAnswer(value)] as const)
  // A host's list holds thousands of leads, and everybody waits for it.
  if (JSON.stringify(answers).length > LONGEST_ANSWERS) throw tooLarge()
  return Object.fromEntries(answers)
}

interface SignUp {
  elementId: string
  person: { id: string; name?: string }
  answers: unknown
  consentGiven: boolean
  /** The words that they have read beside the box. Missing from pages of earlier versions. */
  consentText?: string
  /** The session has ended while they were filling in its form. */
  isLate?: boolean
}

/** Checks the answers to a classic form by the same rules as its page. */
function needAnswersTo(form: LeadCapturePayload, { answers, consentGiven }: SignUp): Lead['formData'] {
  const asked = askedFields(form).map(({ name }) => name)
  const kept = Object.fromEntries(
    Object.entries(readAnswers(answers)).filter(([name]) => asked.includes(name)),
  )
  const errors = validateLeadForm(form, kept, consentGiven)
  if (errors) throw badRequest([...errors.fields.values()][0] ?? errors.consent ?? errors.submit ?? '')
  return kept
}

interface LeadPost {
  leadId: string
  /** The waits before further tries. */
  laterWaitsMs?: readonly number[]
}

const LEAD_POST = dueKind<LeadPost>('lead-post')

/** Sends leads to the webhooks of their forms, and stores whether they were accepted. */
export function postLeads(platform: Platform) {
  const runInTurn = openReceivers()
  platform.due.handle(LEAD_POST, (post) => {
    const address = platform.records.of(LEADS).get(post.leadId)?.webhookUrl ?? ''
    return runInTurn(address, () => postLead(platform, post))
  })
}

async function postLead(platform: Platform, { leadId, laterWaitsMs = RETRY_WAITS_MS }: LeadPost) {
  const leads = platform.records.of(LEADS)
  const lead = leads.get(leadId)
  if (!lead?.webhookUrl || isRestingWebhook(platform, lead.ownerId, lead.webhookUrl)) return undefined
  const { id, leadCaptureId, leadCaptureName, participantName, formData, consentGiven, createdAt } = lead
  const payload = { id, leadCaptureId, leadCaptureName, participantName, formData, consentGiven, createdAt }
  const webhookSent = await deliverWebhook(platform, lead.webhookUrl, payload)
  return () => {
    if (!leads.get(id)) return
    leads.update(id, { webhookSent })
    const [afterMs, ...rest] = laterWaitsMs
    if (!webhookSent && afterMs !== undefined)
      platform.due.add(LEAD_POST, { leadId, laterWaitsMs: rest }, { afterMs })
  }
}

/** A form as it was last on stage. */
interface ShownForm {
  form: StageElement
  sessionId: string
  /** Missing while it is still there. */
  goneAt?: number
}

const shownForms = new WeakMap<LiveRoom, Map<string, ShownForm>>()

/** People may finish a form that the host has taken off the stage meanwhile, or whose session has ended. */
const MAY_FINISH_MS = 10 * 60_000

const formsOnStage = ({ state }: LiveRoom): StageElement[] =>
  Object.values(state?.stages ?? {}).flatMap(({ elements }) =>
    elements.filter(({ type }) => type === 'lead_capture'),
  )

/** Remembers the forms that leave a stage. After a restart they are forgotten. */
export function rememberForms({ clock }: Platform, room: LiveRoom): void {
  const known = shownForms.get(room) ?? new Map<string, ShownForm>()
  const present = formsOnStage(room)
  const now = clock.now()
  for (const [id, shown] of known)
    if (shown.goneAt !== undefined && shown.goneAt < now - MAY_FINISH_MS) known.delete(id)
    else if (!present.some((form) => form.id === id)) shown.goneAt ??= now
  for (const form of present) known.set(form.id, { form, sessionId: room.state?.sessionId ?? '' })
  if (known.size > 0) shownForms.set(room, known)
}

/** The form that somebody fills in, with the session that it belongs to. */
function findForm({ clock }: Platform, room: LiveRoom, { elementId, isLate }: SignUp) {
  const { state } = room
  const onStage = formsOnStage(room).find(({ id }) => id === elementId)
  if (state && onStage && !isLate) return { form: onStage, sessionId: state.sessionId }
  const shown = shownForms.get(room)?.get(elementId)
  if (!shown) return null
  const isOfThisSession = shown.sessionId === state?.sessionId
  const hasEnded = !isOfThisSession || state.webinarEndedAt !== null
  if (isLate ? !hasEnded : !isOfThisSession) return null
  // After a webinar, its form may stay on the stage of those who talk on.
  const { goneAt = state?.webinarEndedAt ?? clock.now() } = shown
  return goneAt >= clock.now() - MAY_FINISH_MS ? shown : null
}

/**
 * Stores the answers to a form that is on a stage of the room. A repeated request gets the first
 * lead. Different answers create another lead, because anybody can type another person's address.
 * The answer contains the link that the form leads to, which guests didn't know before.
 */
export function storeLead(
  platform: Platform,
  room: LiveRoom,
  signUp: SignUp,
): { lead: Stored<Lead>; reward: LeadReward } {
  const { records, events, due } = platform
  const found = findForm(platform, room, signUp)
  if (!found) throw notFound('This form is no longer on stage.')
  const { form, sessionId } = found

  const classic = isDesignerElement(form) ? null : readLeadCapture(form.data)
  const reward = {
    downloadUrl: classic?.formConfig.downloadUrl ?? '',
    redirectUrl: classic?.submitBehavior.redirectUrl ?? '',
  }
  const formData = classic ? needAnswersTo(classic, signUp) : readAnswers(signUp.answers)
  const emailField = classic?.formConfig.fields.find(({ type }) => type === 'email')?.name ?? 'email'
  const email = normalizeEmail(textOf(formData[emailField]))
  const isAddress = email.length <= 320 && EMAIL.test(email)
  if (!isAddress && !classic) throw badRequest('Enter a valid email address.')

  const leads = records.of(LEADS)
  const { consentGiven } = signUp
  const source = { leadCaptureId: form.id, sessionId, signer: email || signUp.person.id }
  const answersOf = (one: Pick<Lead, 'formData' | 'consentGiven'>) => [
    { ...one.formData, [emailField]: email },
    one.consentGiven,
  ]
  const offer = cutText(classic ? classic.formConfig.headline : textOf(form.data.headline), 200)
  const known = leads
    .list(source)
    .find(
      (lead) =>
        (lead.offer ?? offer) === offer &&
        isDeepStrictEqual(answersOf(lead), answersOf({ formData, consentGiven })),
    )
  if (known) return { lead: known, reward }
  const { consentText } = signUp
  if (consentGiven && classic && consentText !== undefined && consentText !== classic.consent.text)
    throw new Refusal(409, 'This form has changed. Read it again before you send it.')
  const webhookUrl = cutText(classic?.submitBehavior.webhookUrl.trim() ?? '', 2_000)
  const lead = leads.create({
    ...source,
    ownerId: room.ownerId,
    source: 'lead_capture',
    leadCaptureName: cutText(textOf(form.name), 200),
    leadCaptureType: cutText(classic?.type ?? form.type, 60),
    meetingId: room.key,
    roomId: room.id,
    participantId: signUp.person.id,
    participantName:
      cleanPersonName(formData.name) || cleanPersonName(formData.full_name) || signUp.person.name || 'Guest',
    formData,
    consentGiven,
    ...(classic?.consent.enabled && { consentText: cutText(classic.consent.text, 2_000) }),
    offer,
    isLate: signUp.isLate,
    ...(webhookUrl && { webhookUrl, webhookSent: false }),
  })
  if (webhookUrl) due.add(LEAD_POST, { leadId: lead.id })
  events.announce('lead.captured', room.ownerId, { leadId: lead.id })
  return { lead, reward }
}
