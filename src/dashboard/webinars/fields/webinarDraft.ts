import type { WebinarSettings } from '@/public/model/webinar/webinarSettings'
import { addAddresses, INVALID_ADDRESS } from '../../schedule/form/addresses'
import { addCustomQuestion } from './registrationQuestions'

/** What stands in the fields that add to a list. */
export const NOTHING_TYPED = { typedCoHost: '', typedPresenter: '', typedQuestion: '' }

/** A webinar's settings while they are edited. */
export type WebinarDraft = WebinarSettings & typeof NOTHING_TYPED

/** Adds what was typed but not added yet, or names the field with an invalid address. */
export function commitTyped<Draft extends WebinarDraft>(
  draft: Draft,
): { values: Draft } | { faulty: 'coHost' | 'presenter' } {
  const coHosts = addAddresses(draft.co_host_emails, draft.typedCoHost)
  const presenters = addAddresses(draft.presenter_emails, draft.typedPresenter)
  if (coHosts.error === INVALID_ADDRESS) return { faulty: 'coHost' }
  if (presenters.error === INVALID_ADDRESS) return { faulty: 'presenter' }
  const lists = {
    co_host_emails: [...coHosts.list],
    presenter_emails: [...presenters.list],
    registration_fields: addCustomQuestion(draft.registration_fields, draft.typedQuestion),
  }
  return { values: { ...draft, ...lists, ...NOTHING_TYPED } }
}

/** Whether the passcode is switched on without having its four digits. */
export const lacksPasscode = ({ require_passcode, passcode }: WebinarSettings): boolean =>
  require_passcode && passcode.replaceAll(/\D/g, '').length !== 4
