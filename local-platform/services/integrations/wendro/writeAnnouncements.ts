/*
 * Turns a request into the content of a banner or of a line over the stage. Both writers work by
 * subtraction: splitStyle takes out the color and style words, further patterns take out each
 * phrase that has been understood, and what remains becomes the text. Quoted words win over that
 * remainder. The order of the cuts matters, because each pattern reads what the one before it has
 * left.
 */
import { parseNamedLengths, titleCaseWords, withoutCommand } from '@/elements/wendro/reading/requestWords'
import {
  anyOf,
  capitalizeSentence,
  clausesOf,
  nameOf,
  quotedIn,
  splitLink,
  subjectOf,
  tidy,
  tidyEnd,
  type Written,
} from './phrases'

/** Shades on which white text can be read. */
const COLORS = new Map(
  Object.entries({
    red: '#c81e1e',
    rojo: '#c81e1e',
    vermelho: '#c81e1e',
    orange: '#c2410c',
    yellow: '#a16207',
    gold: '#a16207',
    green: '#15803d',
    teal: '#0f766e',
    blue: '#1d4ed8',
    pink: '#be185d',
    purple: '#7e22ce',
    black: '#111827',
  }),
)
/**
 * The color names come from the keys of COLORS, so a color added there is recognised here too. The
 * keys become part of a pattern and must not contain special characters.
 */
const STYLE_WORD = `(?:urgente?|bold|bright|big|dark|${[...COLORS.keys()].join('|')})`
/**
 * Words for the style count before the name of the kind and in the last part of the request. So
 * "Black Friday" doesn't set a color.
 */
const STYLE = new RegExp(
  String.raw`\b(?:${STYLE_WORD},? )+(?=banner|cta|call to action|talking point|lower third)|(?:,| in|,? make it) (?:in )?${STYLE_WORD}(?: ${STYLE_WORD})*(?=$|,)`,
  'gi',
)

/**
 * Gives the background color that was asked for and the request without its style words. The color
 * is undefined when no style phrase names one.
 */
function splitStyle(request: string) {
  const asked = (request.match(STYLE) ?? []).join(' ').toLowerCase()
  // The order of the map decides, not the order in the request: "blue, red banner" becomes red.
  const color = [...COLORS].find(([name]) => asked.includes(name))?.[1]
  // A named color wins over urgency, so "urgent blue banner" is blue and "urgent banner" is red.
  return {
    color: color ?? (asked.includes('urgent') ? COLORS.get('red') : undefined),
    words: request.replaceAll(STYLE, ''),
  }
}

/**
 * Button texts for banners without a label of their own. The first row that fits wins, so a
 * discount on a guide reads "Claim Offer" and not "Download".
 */
const BUTTONS: readonly (readonly [RegExp, string])[] = [
  [/(?:%|\d) ?off\b|\b(?:coupon|discount|promo|sale|descuento|desconto)\b/i, 'Claim Offer'],
  [anyOf('book|schedule'), 'Book Now'],
  [anyOf('download|e-?book|guide|checklist'), 'Download'],
  [anyOf('subscribe|newsletter'), 'Subscribe'],
  [anyOf('register|sign ?up|join|waitlist'), 'Sign Up'],
  [anyOf('replay|watch'), 'Watch Now'],
  [anyOf('follow'), 'Follow'],
  [anyOf('buy|shop|order'), 'Shop Now'],
  [anyOf('donate'), 'Donate'],
]

/**
 * Verbs such as "promote" are only cut at the start, so that they survive inside a headline.
 * "promoting" also goes after "banner", which the lookbehind still sees because all matches are
 * found in the unchanged text.
 */
const CTA_WORDS = anyOf(
  '(?:coupon )?(?:cta|call to action|banner(?: de)?)|^announce|^promot(?:e|ing)|(?<=(?:cta|banner) )(?:promoting|announcing|(?:telling|asking|inviting) (?:people|viewers|everyone) to)',
  'gi',
)
/**
 * Captures the label up to the next comma or full stop: "with a button that says Join us" gives "
 * Join us".
 */
const BUTTON_PHRASE =
  /,? ?(?:(?:with|and) (?:an? |one )?)?\bbutton\b(?: that)?:?(?: say(?:s|ing)| text| labell?ed)?([^,.]*)/i
/**
 * Ignores no case, unlike its neighbours: a code has at least three capitals, digits or hyphens,
 * so "dress code applies" isn't one.
 */
const CODE_PHRASE =
  /,? ?(?:[Ww]ith |[Uu]s(?:e|ing) )?(?:the )?(?:coupon |promo |discount )?[Cc]ode:? ([A-Z\d][A-Z\d-]{2,})\b/

/** A banner in the request's own words. Its button leads to the request's link, or waits for one. */
export function writeCta(request: string): Written {
  // The link goes first, so that words inside an address can't count as a color, a code or a
  // button.
  const { link, words: unlinked } = splitLink(request)
  const { color, words: unstyled } = splitStyle(unlinked)
  const [, code] = CODE_PHRASE.exec(unstyled) ?? []
  const [buttonPhrase = '', label = ''] = BUTTON_PHRASE.exec(unstyled) ?? []
  // The code leaves a comma behind, which keeps the words before and after it in separate clauses.
  const words = unstyled.replace(buttonPhrase, '').replace(CODE_PHRASE, ',')
  // The first clause is the headline and the others form the tagline. With "this week only" and
  // the code SAVE20, the tagline is "This week · Use code SAVE20".
  const [first = '', ...details] = clausesOf(subjectOf(words, CTA_WORDS)).map(tidyEnd)
  const quoted = quotedIn(words)
  const headline = quoted || titleCaseWords(first) || 'Find Out More'
  const tagline = [...(quoted ? [] : details), code && `Use code ${code}`].filter(Boolean).join(' · ')
  // Tested on the text before the cuts, so that "promo" in "promo code SAVE20" still leads to
  // "Claim Offer".
  const buttonText =
    capitalizeSentence(quotedIn(label) || tidyEnd(label)) ||
    BUTTONS.find(([fits]) => fits.test(unlinked))?.[1]
  const data = {
    headline,
    tagline: capitalizeSentence(tagline),
    buttonText: buttonText ?? 'Learn More',
    buttonUrl: link,
  }
  return { name: nameOf(headline), data: { ...data, backgroundColor: color } }
}

/**
 * Repeats, so that stacked openings go together: "Talking point: remind everyone that doors close"
 * leaves "doors close".
 */
const POINT_LEAD_IN =
  /^(?:(?:talking point|lower third|reminder|punto clave|recordatorio|tópico|lembrete|announce(?:ment)?|mention|(?:remind|tell) (?:everyone|everybody|viewers|people|them|me|the audience)|say|(?:[^:]{1,30} )?on (?:the )?(?:screen|stage)(?=:))\b[\s:,-]*(?:(?:that says|saying|that|to|about|for|with)\b[\s:]*)?)+/i
/**
 * Only counts at the very end. A length elsewhere belongs to the message.
 */
const SHOWN_FOR = /,? (?:hide after|(?:show(?:n)? )?for) \d+ ?(?:seconds|secs?|s)$/i

/** A line over the stage: what the host wants said, without the order to say it. */
export function writeTalkingPoint(request: string): Written {
  // Tidied first, because a final full stop would keep SHOWN_FOR from matching.
  const { color, words: unstyled } = splitStyle(tidy(request))
  const [shownFor = ''] = SHOWN_FOR.exec(unstyled) ?? []
  const words = unstyled.replace(shownFor, '')
  const order = withoutCommand(words)
  // Without a lead-in, the words keep their command, since it may be part of the message itself.
  const said = POINT_LEAD_IN.test(order) ? order.replace(POINT_LEAD_IN, '') : words
  // If the lead-in was all there was, as in "Reminder", the words themselves are shown rather than
  // nothing.
  const text = quotedIn(words) || capitalizeSentence(tidy(said) || words)
  return { name: nameOf(text), data: { text, backgroundColor: color, autoHide: parseNamedLengths(shownFor) } }
}
