import { isRecord, type AnyRecord } from '@protocol/fields'
import { queryOf, unwrapList, unwrapRecord } from '@/lib/api/answers'
import { apiRequest } from '@/lib/api/apiRequest'
import { functionsApi } from '@/lib/api/functionsApi'
import { text } from '@/lib/language/translate'

const PUBLIC = { skipAuth: true } as const

interface WebinarRegistrationRequest {
  webinarId: string
  name: string
  email: string
  phone?: string
  passcode?: string
  customFields?: AnyRecord
  smsReminderConsent?: boolean
  smsReminderPhone?: string
  smsReminderConsentVersion?: string
  /** This browser's id: the webinar recognizes by it who has registered, also without their personal link. */
  registrationDevice?: string
}

interface WebinarQuestions<Question = AnyRecord> {
  sessionStartedAt: string | null
  questions: Question[]
}

/** Puts the parts of a path together, each encoded. */
const hostedPath = (webinarId: string, ...parts: string[]): string =>
  ['/rooms/webinars', ...[webinarId, ...parts].map(encodeURIComponent)].join('/')

function splitName(name: string): { firstName: string; lastName: string } {
  const [firstName = '', ...others] = name.trim().split(/\s+/)
  return { firstName, lastName: others.join(' ') }
}

/** The body's passcode; left out when nobody was asked for one. */
const passcodeOf = (passcode: string | undefined): { passcode?: string } =>
  passcode === undefined || passcode === null ? {} : { passcode: passcode.trim() }

function reminderOf(request: WebinarRegistrationRequest): AnyRecord {
  if (!request.smsReminderConsent) return {}
  const { smsReminderPhone, smsReminderConsentVersion } = request
  return { smsReminderConsent: true, smsReminderPhone, smsReminderConsentVersion }
}

function readQuestions<Question>(answer: unknown, malformedText: string): WebinarQuestions<Question> {
  if (!isRecord(answer) || !Array.isArray(answer.questions)) throw new Error(malformedText)
  const { sessionStartedAt } = answer
  return {
    sessionStartedAt: typeof sessionStartedAt === 'string' ? sessionStartedAt : null,
    questions: answer.questions as Question[],
  }
}

/** What visitors of a webinar's public pages may do. None of it carries a session. */
const visitorCalls = {
  async getPublic<Webinar = AnyRecord>(
    webinarId: string,
    options: { signal?: AbortSignal; stateOnly?: boolean; asHost?: boolean } = {},
  ): Promise<Webinar | null> {
    const { signal, stateOnly = false, asHost = false } = options
    const path = `/auth/webinar/${encodeURIComponent(webinarId)}/public${stateOnly ? '?state_only=true' : ''}`
    const answer = await apiRequest('GET', path, null, { ...(signal && { signal }), skipAuth: !asHost })
    return unwrapRecord<Webinar>(answer, ['webinar', 'data'])
  },

  listPublicUpcoming: async <Webinar = AnyRecord>(limit = 10): Promise<Webinar[]> =>
    unwrapList(await apiRequest('GET', `/auth/webinars/public/upcoming${queryOf({ limit })}`, null, PUBLIC), [
      'webinars',
      'data',
    ]),

  register: <Answer = AnyRecord>(request: WebinarRegistrationRequest): Promise<Answer> =>
    apiRequest<Answer>(
      'POST',
      '/auth/pre-register',
      {
        meetingId: request.webinarId,
        ...splitName(request.name),
        email: request.email,
        phone: request.phone ?? '',
        ...passcodeOf(request.passcode),
        customFields: request.customFields ?? {},
        registrationDevice: request.registrationDevice,
        ...reminderOf(request),
      },
      PUBLIC,
    ),

  checkRegistration: <Answer = AnyRecord>({
    webinarId,
    email,
    signal,
    sendLink = false,
  }: {
    webinarId: string
    email: string
    signal?: AbortSignal
    sendLink?: boolean
  }): Promise<Answer> =>
    apiRequest<Answer>(
      'POST',
      '/auth/check-registration',
      { meetingId: webinarId, email, ...(sendLink && { sendLink: true }) },
      { ...PUBLIC, ...(signal && { signal }) },
    ),

  /** Proves the registration by its email address or by the token of the personal link. */
  verifyReplayAccess: <Answer = AnyRecord>(request: {
    webinarId: string
    email?: string
    registrationToken?: string
    passcode?: string
  }): Promise<Answer> =>
    apiRequest<Answer>(
      'POST',
      '/auth/verify-replay-access',
      {
        meetingId: request.webinarId,
        email: request.email,
        registrationToken: request.registrationToken,
        ...passcodeOf(request.passcode),
      },
      PUBLIC,
    ),

  signUpForReplay: <Answer = AnyRecord>(request: {
    webinarId: string
    name: string
    email: string
    passcode?: string
  }): Promise<Answer> =>
    apiRequest<Answer>(
      'POST',
      '/auth/post-register',
      {
        meetingId: request.webinarId,
        ...splitName(request.name),
        email: request.email,
        ...passcodeOf(request.passcode),
      },
      PUBLIC,
    ),
}

const questionCalls = {
  async getAudienceQuestions<Question = AnyRecord>(
    folderId: string,
    {
      viewerAdmissionToken,
      ...given
    }: { signal?: AbortSignal; headers?: Record<string, string>; viewerAdmissionToken?: string } = {},
  ): Promise<WebinarQuestions<Question>> {
    const query = queryOf({ folder_id: folderId, viewerAdmissionToken: viewerAdmissionToken || undefined })
    const options = { ...PUBLIC, ...given }
    return readQuestions(
      await apiRequest('GET', `/entities/webinar-question/audience${query}`, null, options),
      text('Q&A audience list returned a malformed response'),
    )
  },

  async getSessionQuestions<Question = AnyRecord>(
    folderId: string,
    options: { signal?: AbortSignal; headers?: Record<string, string> } = {},
  ): Promise<WebinarQuestions<Question>> {
    const path = `/entities/webinar-question/session${queryOf({ folder_id: folderId })}`
    return readQuestions(
      await apiRequest('GET', path, null, options),
      text('Q&A session list returned a malformed response'),
    )
  },
}

/** What the host does with the people who registered. */
const registrantCalls = {
  getRegistrants: <Answer = AnyRecord>(webinarId: string): Promise<Answer> =>
    apiRequest<Answer>('GET', hostedPath(webinarId, 'registrants')),

  approveRegistrant: <Answer = AnyRecord>(webinarId: string, registrantId: string): Promise<Answer> =>
    apiRequest<Answer>('PATCH', hostedPath(webinarId, 'registrants', registrantId, 'approve'), {}),

  turnAwayRegistrant: <Answer = AnyRecord>(webinarId: string, registrantId: string): Promise<Answer> =>
    apiRequest<Answer>('PATCH', hostedPath(webinarId, 'registrants', registrantId, 'turn-away'), {}),

  removeRegistrant: <Answer = AnyRecord>(webinarId: string, registrantId: string): Promise<Answer> =>
    apiRequest<Answer>('DELETE', hostedPath(webinarId, 'registrants', registrantId)),

  getRegistrantJoinLink: <Answer = AnyRecord>(webinarId: string, registrantId: string): Promise<Answer> =>
    apiRequest<Answer>('POST', hostedPath(webinarId, 'registrants', registrantId, 'join-link'), {}),

  resendConfirmation: <Answer = AnyRecord>(webinarId: string, registrantId: string): Promise<Answer> =>
    apiRequest<Answer>('POST', hostedPath(webinarId, 'registrants', registrantId, 'resend'), {}),

  setRegistrantAttendance: <Answer = AnyRecord>(
    webinarId: string,
    registrantId: string,
    attended: boolean,
  ): Promise<Answer> =>
    apiRequest<Answer>('PATCH', hostedPath(webinarId, 'registrants', registrantId, 'attendance'), {
      attended,
    }),

  setRegistrantNote: <Answer = AnyRecord>(
    webinarId: string,
    registrantId: string,
    note: string,
  ): Promise<Answer> =>
    apiRequest<Answer>('PATCH', hostedPath(webinarId, 'registrants', registrantId, 'note'), { note }),

  /** A message that is sent again under the same `requestKey`, since its answer was lost, reaches nobody twice. */
  messageRegistrants: <Answer = AnyRecord>(
    webinarId: string,
    message: { emails: readonly string[]; subject: string; body: string; html?: string; requestKey?: string },
  ): Promise<Answer> => apiRequest<Answer>('POST', hostedPath(webinarId, 'registrants', 'message'), message),

  addRegistrant: <Answer = AnyRecord>(webinarId: string, data: object = {}): Promise<Answer> =>
    apiRequest<Answer>('POST', hostedPath(webinarId, 'registrants'), data),

  importRegistrants: <Answer = AnyRecord>(webinarId: string, rows: readonly object[] = []): Promise<Answer> =>
    apiRequest<Answer>('POST', hostedPath(webinarId, 'registrants', 'import'), { rows }),

  bulkRegistrantAction: <Answer = AnyRecord>(
    webinarId: string,
    request: { action: string; emails: readonly string[]; seenVersions?: readonly number[] },
  ): Promise<Answer> => apiRequest<Answer>('POST', hostedPath(webinarId, 'registrants', 'bulk'), request),
}

const hostCalls = {
  listHosted: async <Webinar = AnyRecord>(): Promise<Webinar[]> =>
    unwrapList(await apiRequest('GET', '/rooms/webinars'), ['data', 'webinars']),

  /** How many people registered, by state; null when the server does not count them. */
  async getCounts<Counts = AnyRecord>(webinarId: string): Promise<Counts | null> {
    const answer = await apiRequest('GET', hostedPath(webinarId, 'counts'))
    if (!isRecord(answer)) return null
    const data = isRecord(answer.data) ? answer.data : {}
    return (answer.registration ?? data.registration ?? null) as Counts | null
  },

  getStats: async <Stats = AnyRecord>(webinarId: string): Promise<Stats | null> =>
    unwrapRecord<Stats>(await functionsApi.invoke('analytics.getWebinarStats', { webinarId })),

  getAttributionSummary: <Answer = AnyRecord>(webinarId: string): Promise<Answer> =>
    apiRequest<Answer>('GET', hostedPath(webinarId, 'attribution-summary')),
}

/** Webinars: public pages, registration, replay access, questions, and the host's list of registrants. */
export const webinarsApi = { ...visitorCalls, ...questionCalls, ...hostCalls, ...registrantCalls } as const
