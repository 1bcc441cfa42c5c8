/*
 * Turns a request into a poll with a question and options. writePoll first strips everything that
 * isn't question or answer, then hands the words to writeRating or writeChoice. writeChoice looks
 * for a list after the question, then for alternatives inside it, and finally takes neutral
 * options. asQuestion words each question so that it speaks to the audience. answersTo goes
 * straight to writeChoice, so its question gets none of the stripping.
 */
import { withoutCommand } from '@/elements/wendro/reading/requestWords'
import { anyOf, capitalizeSentence, nameOf, quotedIn, tidy, type Written } from './phrases'

/**
 * Repeats, so that "Have the audience vote on the best glaze" leaves "the best glaze". The
 * lookaheads protect real questions that start with "Have you" or "Have we".
 */
const LEAD_IN =
  /^(?:(?:please|let|have(?! (?:you|we)\b)|quick|live|yes or no(?=:)|poll(?:ing)?|survey|quiz|vote|ask(?:ing)?|the audience|the viewers|audience|viewers|everyone|everybody|people|them|to|about|on|for|between|encuesta|enquete)\b[\s:,-]*)+/i
/**
 * Also serves as a marker: writePoll compares with it to decide how the poll is named.
 */
const PLAIN_QUESTION = 'Which do you prefer?'
/**
 * A comma directly before a digit doesn't separate, so "1,500" stays whole. Groups must not
 * capture, because split would add their text to the options.
 */
const BETWEEN_OPTIONS = /,? (?:or|vs\.?|versus|ou|o) |[,;|](?!\d)| \/ /i
const ASKS = /^(?:what|which|who|how|when|where|why|do|does|did|is|are|have|has|can|should|would|will)\b/i
/** The solution of a quiz, which must not be shown. */
const SOLUTION =
  /[.,;(]\s*(?:the )?(?:correct|right) (?:answer|one|option)\b.*$|\s?[([](?:(?:the )?(?:correct|right)(?: answer| one)?|true|correct[oa]|corret[oa]|cert[oa]|[✓✔✅*])[)\]]|\s?[✓✔✅]\uFE0F?/gi
/** A time limit. Polls have none, so it is removed. */
const TIME_LIMIT = /[.;] *(?:(?:in|within|for|you have) )?\d+ ?(?:s|sec(?:ond)?s?|min(?:ute)?s?)\b[^.;]*\.?$/i
/**
 * Past forms that take "did you". Other verbs get "do you" and stay as they are.
 */
const PAST_FORMS = new Map(
  Object.entries({
    liked: 'like',
    enjoyed: 'enjoy',
    learned: 'learn',
    watched: 'watch',
    tried: 'try',
    saw: 'see',
  }),
)

/** Answers that commit to no fact, for questions that come without any. The first row that fits wins. */
const NEUTRAL_OPTIONS: readonly (readonly [RegExp, readonly string[]])[] = [
  [/^(?:do|does|did|is|are|have|has|can|should|would|will)\b/i, ['Yes', 'No']],
  [anyOf('seasons?'), ['Spring', 'Summer', 'Autumn', 'Winter']],
  [anyOf('colou?rs?'), ['Red', 'Blue', 'Green', 'Another one']],
  [/^how often/i, ['Every day', 'Every week', 'Now and then', 'Never']],
  [/^how (?:long|many years)/i, ['Under a year', '1 to 3 years', '4 to 10 years', 'Over 10 years']],
  [/^how many/i, ['None', '1 or 2', '3 to 5', 'More than 5']],
  [/^how did you (?:hear|find)/i, ['A friend', 'Social media', 'Email', 'Search']],
  [anyOf('experienced?|level|familiar'), ['Beginner', 'Intermediate', 'Advanced']],
  [/^how (?:likely|useful|helpful|confident|excited|happy|satisfied)/i, ['Very', 'Somewhat', 'Not at all']],
  [/^how/i, ['Great', 'Good', 'Okay', 'Not great']],
  [/^where/i, ['The Americas', 'Europe', 'Asia-Pacific', 'Africa or the Middle East']],
  [/^when|what time/i, ['Morning', 'Afternoon', 'Evening']],
  [/^(?:what|which) day/i, ['Early in the week', 'Midweek', 'Late in the week', 'The weekend']],
  [anyOf('build|features?|improve'), ['New features', 'More speed', 'Integrations', 'Easier to use']],
  [anyOf('next|cover|topics?|learn'), ['A live demo', 'A deep dive', 'Your questions', 'A case study']],
  [
    anyOf('what|which|who|why|best|favou?rite'),
    ['I have my pick', 'Still deciding', "I'll tell you in the chat"],
  ],
]

/**
 * Turns a question about the audience into one to the audience: "if they are ready" becomes "Are
 * you ready".
 */
function address(question: string): string {
  // Splits at the word for the audience: "which glaze they liked most" gives "which glaze",
  // "liked" and " most", and in the end "which glaze did you like most". The lookahead leaves the
  // ending of "they're" to be read as the verb.
  const [, asked = '', verb = '', rest = ''] =
    /^(?:if|whether)?\s*(.*?)\s*\b(?:they|people|viewers)(?:\s|(?=['’]))(\S+)(.*)$/i.exec(question) ?? []
  // Nobody is addressed here, so only the indirect form is undone: "if we should stop" becomes
  // "should we stop".
  if (!verb)
    return question
      .replace(/^(?:if|whether) (we|I) (should|can) /i, '$2 $1 ')
      .replace(/^(?:if|whether) /i, '')
  const spelled = verb
    .replace(/^['’]re$/, 'are')
    .replace(/^['’]ve$/, 'have')
    .replace(/^['’]d$/, 'would')
  // "have" is a helper only before "ever" or a participle: "they have tried it" becomes "have you
  // tried it", but "they have pets" becomes "do you have pets".
  const isHelper =
    /^(?:are|were|can|will|would|should)$/i.test(spelled) ||
    (spelled === 'have' && /^ (?:ever|\w+(?:ed|en))\b/.test(rest))
  const present = PAST_FORMS.get(spelled)
  const withDo = present ? `did you ${present}` : `do you ${spelled}`
  const opening = isHelper ? `${spelled} you` : withDo
  return tidy(`${asked} ${opening}${rest}`)
}

/**
 * Question marks at the end are cut before one is added, so words with and without them end alike.
 */
const asQuestion = (words: string) =>
  `${capitalizeSentence(address(tidy(words).replace(/\?+$/, '')).replaceAll(/\btheir\b/gi, 'your'))}?`

/**
 * "and" separates only if there is a comma or no other separator. "Red, green and blue" gives
 * three options, but "salt and pepper or paprika" gives two.
 */
const optionsIn = (list: string) =>
  list
    .replace(/^\W*(?:with )?(?:(?:the )?(?:options|choices|answers)(?: are)?)?/i, '')
    .split(
      /,/.test(list) || !BETWEEN_OPTIONS.test(list)
        ? new RegExp(`,? and |${BETWEEN_OPTIONS.source}`, 'i')
        : BETWEEN_OPTIONS,
    )
    .map((option) => capitalizeSentence(tidy(option.replaceAll(/[¿?()"“”]/g, ''))))
    .filter(Boolean)

/** The alternatives of a question such as "Do you prefer tea or coffee?". The first one ends the question's opening. */
function alternativesIn(question: string): string[] {
  // "Do you prefer tea or coffee?" first splits into "Do you prefer tea" and "Coffee".
  const [first = '', ...others] = optionsIn(question)
  // Without a question word at the start, as in "Tea or coffee?", the pieces are already the
  // options.
  if (!ASKS.test(first)) return [first, ...others]
  // Without a known verb, the first option gets as many words as the second: "Is the kiln too hot
  // or too cold?" gives "Too hot" and "Too cold".
  const length = others[0]?.split(' ').length ?? 1
  const [, afterVerb] =
    /\b(?:prefer|like|want|use|rather|choose|pick|better,?|should (?:we|I)) (.+)$/i.exec(first) ?? []
  return [capitalizeSentence(afterVerb ?? first.split(' ').slice(-length).join(' ')), ...others]
}

function writeRating(words: string) {
  // Without a scale, the rating goes up to 5.
  const [scale = '', most = '5'] =
    /,? ?(?:from |on a scale (?:of|from) )?1 ?(?:to|-|–) ?(\d\d?)(?: stars)?/i.exec(words) ?? []
  // Keeps the scale between 2 and 10, so "1 to 20" ends at 10.
  const max_value = Math.min(10, Math.max(2, Number(most)))
  const asked = tidy(words.replace(scale, ''))
  // "Rate the workshop from 1 to 10" becomes "How would you rate the workshop?". If nothing is
  // left to rate, "this" stands in.
  const question = ASKS.test(asked)
    ? asked
    : `How would you rate ${asked.replace(/^(?:rate|rating(?: poll)?(?: for)?) ?/i, '') || 'this'}`
  // A vote is counted at its option, so each star needs one.
  const options = Array.from({ length: max_value }, (_, index) => String(index + 1))
  return { question: asQuestion(question), options, poll_type: 'rating', rating_settings: { max_value } }
}

function writeChoice(words: string) {
  const quoted = quotedIn(words)
  // A quoted question ends at its quotation mark. Otherwise the first question mark, bracket,
  // colon or dash ends it, though not a colon before a digit, as in "9:30". Failing that, a
  // question word lets the first comma do so. If nothing splits the words, all of them are the
  // question.
  const [, asked = words, list = ''] = ASKS.test(quoted)
    ? [words, quoted, words.slice(words.indexOf(quoted) + quoted.length)]
    : (/^(.+?)(?:[?(]|:(?!\d)| [–—-] |,? (?=(?:with )?(?:the )?(?:options|choices)\b))(.+)$/i.exec(words) ??
      /^((?:what|which|who|how|when|where)\b[^,]+),(.+)$/i.exec(words) ??
      [])
  const question = /^(?:with ?)?(?:options|choices)?$/i.test(asked) ? PLAIN_QUESTION : asQuestion(asked)
  const listed = optionsIn(list)
  // A single entry is no choice, so the list is then ignored.
  if (listed.length > 1) return { question, options: listed }
  // Reads the finished question, not the raw words, so the options fit its wording.
  const options = /\b(?:or|vs|versus|ou)\b|^¿.* o |,.*,/i.test(asked) ? alternativesIn(question) : []
  if (options.length < 2)
    return { question, options: NEUTRAL_OPTIONS.find(([fits]) => fits.test(question))?.[1] ?? ['Yes', 'No'] }
  // A bare list such as "tea, coffee, cocoa" would only repeat its options as a question, so the
  // plain one replaces it.
  return {
    question: ASKS.test(question) || / (?:or|ou|o) /.test(question) ? question : PLAIN_QUESTION,
    options,
  }
}

/** The answers that a question names, as "Tea or coffee?" does, or neutral ones. */
export const answersTo = (question: string): readonly string[] => writeChoice(question).options

/** A question with the request's own answers, or neutral ones where it gives none. */
export function writePoll(request: string): Written {
  // LEAD_IN only matches at the start, so the command has to go before it. The time limit must
  // follow a full stop or semicolon, which spares "20 minutes" as the last answer of a list.
  const words =
    tidy(
      withoutCommand(request)
        .replace(TIME_LIMIT, '')
        .replaceAll(SOLUTION, '')
        .replace(LEAD_IN, '')
        .replace(/ poll$/i, ''),
    ) || 'What should we cover next'
  // A comma after the scale means a list: "1 to 5, 6 to 10" are two options, not a rating.
  const data = /^rat(?:e|ing)\b|\b1 ?(?:to|-|–) ?(?:5|10)\b(?!.*,)/i.test(words)
    ? writeRating(words)
    : writeChoice(words)
  // Polls with the plain question would all share one name, so their options name them: "Tea vs
  // Coffee".
  const isPlain = data.question === PLAIN_QUESTION
  return { name: nameOf(isPlain ? data.options.join(' vs ') : data.question), data }
}
