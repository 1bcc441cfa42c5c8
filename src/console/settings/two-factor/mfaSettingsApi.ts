/*
 * Talks to the server about second factors and turns its loose answers into strict types. Reading
 * the settings stands alone, while a change begins with startChange, whose challenge has to
 * accompany each later step. The server's answers name the next stage or report the final outcome,
 * and the readers here throw when the parts they depend on are missing. Callers can therefore
 * treat a returned stage or outcome as complete.
 */
import { choiceOf, listOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { ApiError } from '@/lib/api/ApiError'
import { requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'

export type MfaMethod = 'sms' | 'totp'
/** What proves the user before a change; the password does while they have no other way. */
export type MfaProof = MfaMethod | 'password'
/**
 * Expands to set_sms, set_totp, remove_sms and remove_totp; the tables of texts are keyed by these
 * names.
 */
export type MfaAction = `${'set' | 'remove'}_${MfaMethod}`

export interface MfaMethods {
  sms: { active: boolean; phoneLast4: string }
  totp: { active: boolean }
}

export interface MfaMethodsState {
  methods: MfaMethods
  smsAvailable: boolean
  readOnly: boolean
  email: string
}

/** What the server asks for next in a change. */
export type MfaStage =
  | { at: 'verify'; methods: MfaProof[]; choice: MfaProof }
  | { at: 'setup_sms' }
  | { at: 'setup_totp'; setupKey: string; setupUri: string }

const PATH = '/auth/mfa/settings'

/** For an answer that makes no sense. */
export const UNREADABLE = text('Could not read the server response. Refreshing your settings.')
/**
 * The status of 200 matters: callers take a status below 300 on an error to mean that an answer
 * arrived but made no sense, and then reload the settings.
 */
const unreadable = () => new ApiError(UNREADABLE, { status: 200, path: PATH, method: 'POST' })

/**
 * The shared options come after the spread, so a request cannot override them. No-store keeps
 * answers, which can hold a setup key, out of the browser's HTTP cache.
 */
const mfaSettingsRequest = (path: string, request: JsonRequest = {}): Promise<AnyRecord> =>
  requestJson(PATH + path, {
    ...request,
    cache: 'no-store',
    failsOn: 'unconfirmed',
    unreachableText: text('Could not reach the server. Please try again.'),
  })

function readMethods({ methods }: AnyRecord): MfaMethods {
  const [sms, totp] = [recordOf(recordOf(methods).sms), recordOf(recordOf(methods).totp)]
  // A missing flag throws instead of counting as off, since showing an active method as off would
  // mislead the user.
  if (typeof sms.active !== 'boolean' || typeof totp.active !== 'boolean') throw unreadable()
  return { sms: { active: sms.active, phoneLast4: textOf(sms.phoneLast4) }, totp: { active: totp.active } }
}

function readStage(answer: AnyRecord): MfaStage {
  const [setupKey, setupUri] = [textOf(answer.setupKey), textOf(answer.setupUri)]
  if (answer.stage === 'setup_sms') return { at: 'setup_sms' }
  // Without both the key and the address the app cannot be set up. Such an answer falls through to
  // the next check, which throws because its stage is not verify.
  if (answer.stage === 'setup_totp' && setupKey && setupUri) return { at: 'setup_totp', setupKey, setupUri }
  if (answer.stage !== 'verify') throw unreadable()
  // Unknown names become empty lists and vanish in the flattening, so an answer of sms and an
  // unfamiliar method leaves just sms.
  const methods = listOf(answer.verifyMethods).flatMap(
    (method) => choiceOf(method, ['sms', 'totp', 'password'], null) ?? [],
  )
  // The server's order sets the preselected method. An empty list falls back to totp.
  return { at: 'verify', methods, choice: methods[0] ?? 'totp' }
}

const post = (path: string, body: object) => mfaSettingsRequest(path, { method: 'POST', body })
const readOutcome = (answer: AnyRecord) => ({
  methods: readMethods(answer),
  replaced: answer.replaced === true,
})

/** The steps of a change of second factors. An answer that cannot be used fails like a lost one. */
export const mfaSettingsApi = {
  /** Null when these settings do not apply to the user. */
  async getMethods(signal?: AbortSignal): Promise<MfaMethodsState | null> {
    const answer = await mfaSettingsRequest('', { signal })
    // Only an explicit false counts. If the field is absent, the rest of the answer is read as
    // settings.
    if (answer.enabled === false) return null
    const { smsAvailable, readOnly, email } = answer
    // Absent flags get defaults: texts count as available and the settings as editable.
    return {
      methods: readMethods(answer),
      smsAvailable: smsAvailable !== false,
      readOnly: readOnly === true,
      email: textOf(email),
    }
  },
  async startChange(action: MfaAction) {
    const answer = await post('/start', { action })
    if (!textOf(answer.challenge)) throw unreadable()
    return { challenge: textOf(answer.challenge), stage: readStage(answer) }
  },
  sendVerifyCode: async (challenge: string) => textOf((await post('/send', { challenge })).phoneLast4),
  async verifyCurrent(challenge: string, method: MfaProof, typed: string) {
    const proof = method === 'password' ? { password: typed } : { code: typed }
    const answer = await post('/verify', { challenge, method, ...proof })
    // Done ends the change at the proof and yields an outcome; otherwise a stage follows. Callers
    // tell the two apart by the "at" field, which an outcome does not have.
    return answer.stage === 'done' ? readOutcome(answer) : readStage(answer)
  },
  sendNewSms: async (challenge: string, phone: string) =>
    textOf((await post('/sms/send', { challenge, phone })).phoneLast4),
  confirmNewSms: async (challenge: string, code: string) =>
    readOutcome(await post('/sms/confirm', { challenge, code })),
  confirmNewTotp: async (challenge: string, code: string) =>
    readOutcome(await post('/totp/confirm', { challenge, code })),
  /** Not awaited: a change that the server keeps expires by itself. */
  cancelChange: (challenge: string) => void post('/cancel', { challenge }).catch(() => {}),
}
