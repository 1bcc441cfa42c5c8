import { isEmailAddress } from '@protocol/emailAddress'
import { type AnyRecord, firstText, textOf } from '@protocol/fields'

/** Hosts name the fields of their forms as they like, and in their own language. */
const NAME_FIELDS = [
  'name',
  'full_name',
  'fullName',
  'your_name',
  'nombre',
  'nombre_completo',
  'nome',
  'nome_completo',
]
const COMPANY_FIELDS = ['company', 'company_name', 'empresa']

/** At least nine digits, so that no date counts as one. */
const isPhoneNumber = (answer: string) =>
  /^\+?[\d\s()-]+$/.test(answer) && answer.replace(/\D/g, '').length >= 9

/** Who somebody is and how to reach them, by their answers to a form. What they didn't say is empty. */
export function readLeadContact(answers: AnyRecord) {
  const texts = Object.values(answers).map(textOf)
  const nameInParts = `${firstText(answers, 'first_name', 'firstName')} ${firstText(answers, 'last_name', 'lastName')}`
  return {
    name: firstText(answers, ...NAME_FIELDS) || nameInParts.trim(),
    email: firstText(answers, 'email') || (texts.find(isEmailAddress) ?? ''),
    phone: firstText(answers, 'phone', 'phone_number') || (texts.find(isPhoneNumber) ?? ''),
    company: firstText(answers, ...COMPANY_FIELDS),
  }
}
