/*
 * Writes a sign-up or contact form from a request. The words for the form and its fields are cut
 * away, and the first clause that remains is taken as the purpose, from which wordingOf makes the
 * headline and the button. The fields are looked up separately in the whole request, because the
 * purpose no longer contains the words that name them. Quoted words replace the headline, but the
 * button still follows the purpose.
 */
import { titleCaseWords } from '@/elements/wendro/reading/requestWords'
import {
  anyOf,
  capitalizeSentence,
  clausesOf,
  nameOf,
  quotedIn,
  splitLink,
  subjectOf,
  type Written,
} from './phrases'

/**
 * A required text field unless told otherwise. FIELDS creates each one once and all forms share
 * these objects, so they must not be changed afterwards.
 */
const field = (name: string, label: string, type = 'text', required = true) => ({
  name,
  label,
  type,
  required,
})

/** Each field with the words that ask for it. The email address is always asked for. */
const FIELDS = [
  [anyOf('names?|book(?:ing)?|contact|nombres?|nomes?'), field('name', 'Full Name')],
  [/^/, field('email', 'Email Address', 'email')],
  [anyOf('phones?|mobile|tel[ée]fonos?|telefones?|celular'), field('phone', 'Phone Number', 'phone')],
  [anyOf('company|organi[sz]ation|empresa'), field('company', 'Company')],
  [anyOf('job title|role'), field('role', 'Job Title', 'text', false)],
  [anyOf('message|feedback|questions?'), field('message', 'Message', 'textarea', false)],
] as const

/**
 * Kept as a string because FORM_WORDS uses it twice, for the first field and for those that
 * follow. The dot in "people.s" accepts either kind of apostrophe.
 */
const FIELD_WORD =
  '(?:their |people.s |viewers. |full |contact )?(?:names?|e-?mails?(?: address(?:es)?)?|phones?(?: numbers?)?|company|job title|role|message|details|leads|contacts|nombres?|nomes?|correos?|tel[ée]fonos?|telefones?|celular|empresa)'
/**
 * Takes a list of fields in one piece, with the word before it: "with name, email and phone"
 * leaves no stray commas that would count as clauses.
 */
const FORM_WORDS = anyOf(
  `(?:(?:with|by|via|con|com|captar|collect(?:s|ing)?|capture|get|ask(?:s|ing)?(?: \\w+){0,2}? for) )?${FIELD_WORD}(?:(?:,|,? and| [ye]) ${FIELD_WORD})*|lead (?:capture|form)|capta(?:ción|ção) de leads|captura de leads|sign[- ]?ups?|form|formul[aá]rio(?: de| para)?`,
  'gi',
)

/** What leads from the form to its purpose: "where people leave", "so that viewers can". */
const PURPOSE_LEAD_IN =
  /^(?:where|in which|so(?: that)?) (?:people|viewers|visitors|guests|everyone|they) (?:can )?(?:(?:leave|enter|give|share)\b ?)?/i

/** Headline and button by what the form is for. */
function wordingOf(subject: string): [headline: string, buttonText: string] {
  // The checks run from special to general, and the first that fits decides.
  if (/^contact(?: us)?$/i.test(subject)) return ['Get in touch', 'Send']
  // Nothing is left when the request names only a form and its fields.
  if (!subject) return ['Stay in touch', 'Sign Up']
  // Has no word boundary, so that "booking a call" fits too and becomes "Book a call".
  if (/^(?:book|schedule|request)/i.test(subject))
    return [capitalizeSentence(subject.replace(/^booking/i, 'book')), 'Send Request']
  // These subjects already start with a verb. They must be caught before the rows below, or
  // "download the guide" would become "Get the download the guide".
  if (/^(?:get|join|win|download|register|subscribe|apply|enter)\b/i.test(subject))
    return [capitalizeSentence(subject), 'Sign Up']
  if (anyOf('waitlist|newsletter|list|community|beta').test(subject)) return [`Join the ${subject}`, 'Join']
  if (anyOf('e-?book|guide|checklist|replay|slides|template|worksheet|report|recording|free').test(subject))
    return [`Get the ${subject}`, 'Send It to Me']
  return [capitalizeSentence(subject), 'Submit']
}

/** A form for what the request offers, with the fields that it names. */
export function writeLeadForm(request: string): Written {
  // Later clauses are dropped. Without any clause, the purpose is empty.
  const [purpose = ''] = clausesOf(subjectOf(splitLink(request).words, FORM_WORDS))
  // Can leave nothing: "where people leave", once the fields are cut, ends up as "Stay in touch".
  const subject = purpose.replace(PURPOSE_LEAD_IN, '')
  const [headline, buttonText] = wordingOf(subject)
  // "e-book" is removed because the "book" after its hyphen would count as a booking and ask for a
  // name. The order of FIELDS is the order on the form.
  const fields = FIELDS.filter(([isAsked]) => isAsked.test(request.replace(/e-book/i, ''))).map(
    ([, asked]) => asked,
  )
  return {
    name: nameOf(quotedIn(request) || titleCaseWords(subject) || 'Lead capture'),
    data: { formConfig: { headline: quotedIn(request) || headline, buttonText, fields } },
  }
}
