import { mediaKindFromUrl } from '@/elements/wendro/reading/requestLinks'
import { parseNamedLengths } from '@/elements/wendro/reading/requestWords'
import { withDigits } from '@/elements/wendro/reading/spokenNumbers'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { anyOf, quotedIn, splitLink } from './phrases'

type Cues = readonly (readonly [ElementKind, RegExp])[]

/** What people call each kind, in the languages of the interface. */
const NAMES: Cues = [
  ['cta', anyOf('cta|call to action|banner')],
  ['talking_point', anyOf('talking point|lower third|reminder|punto clave|recordatorio|tópico|lembrete')],
  ['qr_code', anyOf('qr(?: ?code)?|scan')],
  ['web_overlay', anyOf('browser|web overlay|embed|navegador')],
  [
    'timer',
    anyOf('timer|count ?down|count ?up|stopwatch|temporizador|cron[óô]metro|cuenta atr[áa]s|regres+iva'),
  ],
  ['crypto_ticker', anyOf('ticker|cotizaciones|cotações')],
  ['poll', anyOf('poll|survey|quiz|vote|encuesta|enquete')],
  [
    'lead_capture',
    anyOf(
      'lead (?:capture|form)|capta(?:ción|ção) de leads|captura de leads|form|formul[aá]rio|(?:collect|capture) (?:\\w+ ){0,3}(?:e-?mails?|leads|contacts?)',
    ),
  ],
  ['spin_wheel', anyOf('wheel|spin|raffle|r[uo]leta|sorteio|sorteo')],
  ['leaderboard', anyOf('leaderboard|scoreboard|ranking|tabla de posiciones')],
  ['sound_effect', anyOf('sound effect|sfx|efecto de sonido|efeito sonoro')],
  ['prompter', anyOf('(?:tele)?prompter|script')],
  [
    'product_showcase',
    anyOf(
      'showcase|spotlight|product(?: card|(?=:))|producto(?: destacado|(?=:))|produto(?: em destaque|(?=:))',
    ),
  ],
  ['checkout', anyOf('check-?out|invoice|(?:pago|pagamento)(?=:| de | para )')],
  ['auction', anyOf('auction|subasta|leilão')],
  ['contract', anyOf('contract|agreement|nda|waiver|release form|speaker release|contrato')],
]

const MEDIA_HINTS: Cues = [
  ['sound_effect', anyOf('sting|chime|applause|drum ?roll|air ?horn|ding|cue')],
  ['presentation', anyOf('slides?|deck|presentation')],
  ['video', anyOf('video|clip|trailer|movie')],
  ['audio', anyOf('audio|music|song|theme|ambience|track|jingle|sound')],
  ['image', anyOf('image|picture|photo|graphic|logo|handout')],
]

/**
 * Finds prices, also without a currency, if they can't be a time: "masterclass at 49.90", but not
 * "back at 9.30".
 */
const PRICE =
  /[$€£] ?\d|\d ?(?:[€£]|dollars|euros|bucks)|\b(?:at|for|only|just|por|a) (?:\d{3,}|2[4-9]|[3-9]\d)[.,]\d\d(?!\d)/i

/** Words that only suggest a kind. The first row that fits wins. */
const HINTS: Cues = [
  ['talking_point', /^(?:mention|remind|tell|say)\b/i],
  ['auction', anyOf('bids?|bidding')],
  ['lead_capture', anyOf('(?:ask|get)\\b.{0,30}\\b(?:e-?mails?|phone numbers?|contact details)')],
  ['poll', /^(?:ask|rate)\b(?! (?:the audience: )?for\b)|\?|\bvs\b/i],
  ['lead_capture', anyOf('sign[- ]?ups?|waitlist|newsletter|book(?:ing)? an? .{0,20}(?:call|demo|meeting)')],
  ['spin_wheel', anyOf('giveaway|random|pick a winner|draw a winner')],
  ['leaderboard', anyOf('top \\d+|board')],
  ['cta', /(?:%|[$€£] ?\d+) ?off\b|\b(?:coupon|discount|promo|sale|button)\b/i],
  ['checkout', anyOf('sell|vend(?:er?|o|a)|pay|charge|payment|let \\w+ buy')],
  ['crypto_ticker', anyOf('crypto\\w*|bitcoin|ethereum|solana|dogecoin|btc|eth|sol|doge|xrp|matic')],
  ['product_showcase', PRICE],
  ['product_showcase', /^(?:feature|highlight)\b|\b(?:product|merch|bundle)\b(?! demo)|^show .*\boffer\b/i],
  ['cta', anyOf('promote|subscribe|follow|join|register|download|visit|offer')],
]

/** The typical start of a text that the host wants to read aloud. */
const SPEECH =
  /^(?:welcome|hello|hi|hey|good (?:morning|afternoon|evening)|thanks?|today|in this|before we|ladies|ok(?:ay)?|alright|bienvenid|hola|bem-vind|olá)/i
/**
 * A question for the audience, which may mention any kind of element. Dictated ones have no
 * question mark: "which timer do you use".
 */
const QUESTION =
  /^(?:what|which|who|where|when|how(?! about)|(?:do|did|are|have) you|should (?:we|I))\b(?:.*\?|.*\b(?:you|your|we|or)\b|(?<=you|we))/i
const FEWEST_WORDS = { speech: 8, script: 45 }
/** How far into a long text a kind's name still counts as an order. */
const OPENING_LENGTH = 24
const PLAYABLE_PAGE = /^https:\/\/(?:www\.)?(?:youtube\.com|youtu\.be|vimeo\.com)\//

/**
 * The kind that is named first. If two names follow each other, the second one counts: "auction
 * countdown".
 */
function namedKind(words: string, cues: Cues) {
  const found = cues
    .flatMap(([kind, name]) => {
      const match = name.exec(words)
      return match ? { kind, start: match.index, end: match.index + match[0].length } : []
    })
    .toSorted((one, other) => one.start - other.start)
  const [first] = found
  return first && { ...first, kind: (found.find(({ start }) => start === first.end + 1) ?? first).kind }
}

function linkedKind(link: string, hinted: ElementKind | undefined): ElementKind | undefined {
  const kind = mediaKindFromUrl(link) ?? (PLAYABLE_PAGE.test(link) ? 'video' : undefined)
  if (kind === 'audio' && hinted === 'sound_effect') return hinted
  return kind === 'presentation' && hinted === 'image' ? hinted : kind
}

/** The candidate that fits a request best; the first one when nothing in the request points anywhere. */
export function chooseKind(request: string, candidates: readonly string[]): string {
  const { link, words: all } = splitLink(request)
  const words = withDigits(all.replace(quotedIn(all), ''))
  const offered = (cues: Cues) => cues.filter(([kind]) => candidates.includes(kind))
  const hinted = (cues: Cues) => offered(cues).find(([, hint]) => hint.test(words))?.[0]
  const named = namedKind(words, offered(NAMES))
  const wordCount = words.split(' ').length
  const isSpeech = SPEECH.test(words) && wordCount >= FEWEST_WORDS.speech
  const isOrder = !!named && named.start < OPENING_LENGTH
  const guesses = [
    (isSpeech || (wordCount >= FEWEST_WORDS.script && !isOrder)) && 'prompter',
    QUESTION.test(words) && 'poll',
    named?.kind,
    /^(?:promote|download|book)\b|\bbutton\b/i.test(words) && link && 'cta',
    linkedKind(link, hinted(MEDIA_HINTS)),
    hinted(HINTS),
    /^(?:play|show|add|put|loop|use|pick|upload|display|open|bring)\b/i.test(words) &&
      !link &&
      hinted(MEDIA_HINTS),
    link && (hinted(MEDIA_HINTS) ?? 'web_overlay'),
    parseNamedLengths(words) > 0 && 'timer',
    /^\S+(?: \S+){0,3} or \S+(?: \S+)?$/i.test(words) && 'poll',
    wordCount <= 4 && hinted(MEDIA_HINTS),
    'talking_point',
    'prompter',
  ]
  return (
    guesses.find((guess): guess is string => !!guess && candidates.includes(guess)) ?? candidates[0] ?? ''
  )
}
