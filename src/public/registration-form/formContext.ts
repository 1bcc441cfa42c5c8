import { createContext, use } from 'react'
import type { Translate } from '@/lib/language/translate'
import type { EmailSetting } from '../model/page/registrationEmails'
import type { FormFacts } from './formFacts'
import type { RegistrationFormState, RegistrationFlow } from './RegistrationFlow'
import type { LandingProps } from './registrationTypes'

/** "embedded" has no frame of its own, and carries the countdown. */
export type FormLook = 'card' | 'embedded' | 'editorial'

/** All that a view of the form shows and does. */
export interface ShownForm extends LandingProps, FormFacts, RegistrationFormState {
  flow: RegistrationFlow
  look: FormLook
  emails: EmailSetting
  isRegistering: boolean
  submitLabel?: string
  /** Says "meeting" where the session is one. */
  t: Translate
}

export const FormContext = createContext<ShownForm | null>(null)

export function useShownForm(): ShownForm {
  const form = use(FormContext)
  if (!form) throw new Error('A view of the registration form stands outside of it.')
  return form
}
