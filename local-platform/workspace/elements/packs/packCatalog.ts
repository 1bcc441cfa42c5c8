/*
 * Holds the marketplace's packs as plain data, with small builders that turn a few texts into the
 * settings of one template. Each builder fixes the element type and the first two arguments of
 * designed, so templates of one type share these and differ in their words, numbers and choices.
 * PACKS is built once, when the module loads, and its text calls run then too. seedPacks reads the
 * list from top to bottom and stores the packs and their templates as records.
 */
import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { designed } from '../designed'

/**
 * The order of the three places matters, because seedPacks unpacks them by position into
 * overlayType, name and defaultConfig. Type and name are both strings, so the compiler would not
 * notice if they were swapped. A template without a builder can be written as a bare tuple, as the
 * crypto_ticker in Market Watch is.
 */
type PackTemplate = readonly [type: string, name: string, config: AnyRecord]

/**
 * A pack before it is stored, so it has no id, owner or status: seedPacks adds these. It also
 * picks the fields by name, so a field added here is not stored until it is named there as well.
 */
export interface Pack {
  name: string
  description: string
  /**
   * Any string is accepted, so the compiler doesn't catch a misspelt category. Two packs may share
   * one: the empty pack for checks uses 'core', as Show Essentials does.
   */
  category: string
  emoji: string
  /**
   * Stored as the primary entry of themeColors. The packs here write it as # and six hex digits.
   */
  color: string
  /**
   * Stored in this order, one record for each entry. The list may be empty, which gives a pack
   * without templates.
   */
  templates: readonly PackTemplate[]
}

/**
 * The name serves twice: as the template's name and as the kicker within its settings. For 'Say
 * hello' both are the same text, so renaming the template also changes the kicker.
 */
const point = (name: string, headline: string, tagline: string): PackTemplate => [
  'talking_point',
  name,
  designed('studio', 'lower', { kicker: name, headline, tagline }),
]
/**
 * Takes any number of answers after the question and wraps each in an object, in the order given.
 * 'First time?' passes two, which become two options of the form { text }. With no answers the
 * options would be an empty list, and the compiler would accept it.
 */
const poll = (name: string, question: string, ...answers: string[]): PackTemplate => [
  'poll',
  name,
  designed('studio', 'right', {
    question,
    poll_type: 'multiple_choice',
    options: answers.map((answer) => ({ text: answer })),
  }),
]
/**
 * The duration is in minutes and may be a fraction: the work interval of 0.75 is 45 seconds and
 * the rest interval of 0.25 is 15. A number of seconds passed here by mistake would run sixty
 * times too long.
 */
const countdown = (name: string, label: string, durationMinutes: number, endLabel: string): PackTemplate => [
  'timer',
  name,
  designed('spotlight', 'center', { label, durationMinutes, endLabel }),
]
/**
 * The button's words are fixed here, so a change to them reaches every pack that uses this
 * builder. Callers choose only the name, the headline and the tagline.
 */
const signUp = (name: string, headline: string, tagline: string): PackTemplate => [
  'lead_capture',
  name,
  designed('editorial', 'right', { headline, tagline, buttonText: text('Sign me up') }),
]
/**
 * Each label becomes one segment, in the order given, so the prize wheel's four labels make four
 * segments. A label given twice would make two segments, since nothing here removes duplicates.
 */
const wheel = (name: string, headline: string, ...labels: string[]): PackTemplate => [
  'spin_wheel',
  name,
  designed('spotlight', 'center', { headline, segments: labels.map((label) => ({ label })) }),
]

/** The packs of the marketplace. Every element works as it is: none needs a link, a price or a file. */
export const PACKS: readonly Pack[] = [
  {
    name: text('Show Essentials'),
    description: text('Open, pause and close any session: countdowns, a welcome, questions and feedback.'),
    category: 'core',
    emoji: '🎬',
    color: '#7c3aed',
    templates: [
      countdown(text('Opening countdown'), text('Starting in'), 5, text('Here we go')),
      point(
        text('Say hello'),
        text('Glad you are here'),
        text('Tell us in the chat where you are joining from.'),
      ),
      poll(
        text('First time?'),
        text('Is this your first time with us?'),
        text('Yes, first time'),
        text('I have been before'),
      ),
      countdown(text('Short break'), text('Back in'), 10, text('Welcome back')),
      point(text('Question time'), text('Ask us anything'), text('Put your question in the chat.')),
      poll(
        text('Closing feedback'),
        text('How useful was today?'),
        text('Very useful'),
        text('Somewhat useful'),
        text('Not for me'),
      ),
    ],
  },
  {
    name: text('Market Watch'),
    description: text('A running price ticker and a sentiment poll for crypto shows.'),
    category: 'blockchain',
    emoji: '⛓️',
    color: '#f59e0b',
    templates: [
      ['crypto_ticker', text('Top coins'), { symbols: ['BTC', 'ETH', 'SOL'] }],
      poll(
        text('Market mood'),
        text('Where is the market heading this month?'),
        text('Up'),
        text('Sideways'),
        text('Down'),
      ),
    ],
  },
  {
    name: text('Open House'),
    description: text('Guide a virtual tour and collect requests for private viewings.'),
    category: 'real_estate',
    emoji: '🏡',
    color: '#0891b2',
    templates: [
      poll(
        text('Next stop'),
        text('What shall we look at next?'),
        text('Kitchen'),
        text('Bedrooms'),
        text('Garden'),
      ),
      poll(
        text('Moving plans'),
        text('When do you plan to move?'),
        text('Within 3 months'),
        text('This year'),
        text('Just looking'),
      ),
      signUp(
        text('Private viewing'),
        text('See it in person'),
        text('Leave your email and we will arrange a viewing.'),
      ),
    ],
  },
  {
    name: text('Coaching Circle'),
    description: text('Check in, give time to reflect, and invite people to a first call.'),
    category: 'coach',
    emoji: '🧭',
    color: '#ec4899',
    templates: [
      poll(
        text('Check-in'),
        text('How are you arriving today?'),
        text('Energised'),
        text('Curious'),
        text('A little tired'),
      ),
      countdown(text('Reflection'), text('Time to reflect'), 3, text('Come back when ready')),
      point(text('Your next step'), text('What will you do this week?'), text('Write it in the chat.')),
      signUp(
        text('Discovery call'),
        text('Let’s talk one to one'),
        text('Leave your email to book a first call.'),
      ),
    ],
  },
  {
    name: text('Creator Live'),
    description: text('Let your audience steer the stream, and turn viewers into subscribers.'),
    category: 'content_creator',
    emoji: '🎙️',
    color: '#ef4444',
    templates: [
      poll(
        text('You decide'),
        text('What should the next episode be?'),
        text('Tutorial'),
        text('Interview'),
        text('Behind the scenes'),
      ),
      wheel(
        text('Challenge wheel'),
        text('What happens next?'),
        text('Hot take'),
        text('Story time'),
        text('Speed round'),
        text('Chat decides'),
      ),
      signUp(text('Newsletter'), text('Never miss a stream'), text('One email before every show.')),
    ],
  },
  {
    name: text('Flash Sale'),
    description: text('A deadline, a prize wheel and a waiting list for live shopping.'),
    category: 'ecommerce',
    emoji: '🛍️',
    color: '#00c853',
    templates: [
      countdown(text('Sale countdown'), text('Offer ends in'), 15, text('Offer closed')),
      wheel(
        text('Prize wheel'),
        text('Spin to win'),
        text('10% off'),
        text('Free shipping'),
        text('Mystery gift'),
        text('Try again'),
      ),
      signUp(text('Restock list'), text('Sold out?'), text('We will write as soon as it is back.')),
    ],
  },
  {
    name: text('Interval Class'),
    description: text('Work and rest timers, and an effort check for live workouts.'),
    category: 'fitness',
    emoji: '🏋️',
    color: '#f97316',
    templates: [
      countdown(text('Work interval'), text('Work'), 0.75, text('Rest')),
      countdown(text('Rest interval'), text('Rest'), 0.25, text('Go')),
      poll(
        text('Effort check'),
        text('How hard was that round?'),
        text('Easy'),
        text('Just right'),
        text('Very hard'),
      ),
    ],
  },
  {
    name: text('Classroom'),
    description: text('Time group work and see who is following before you move on.'),
    category: 'education',
    emoji: '🎓',
    color: '#2563eb',
    templates: [
      poll(
        text('Pace check'),
        text('How is the pace?'),
        text('Too slow'),
        text('Just right'),
        text('Too fast'),
      ),
      countdown(text('Group work'), text('Group work'), 10, text('Time is up')),
      poll(
        text('Exit ticket'),
        text('Could you explain today’s topic to a friend?'),
        text('Yes'),
        text('Almost'),
        text('Not yet'),
      ),
    ],
  },
  {
    name: text('Investor Briefing'),
    description: text('A disclaimer and an audience poll for talks about money.'),
    category: 'finance',
    emoji: '📈',
    color: '#0d9488',
    templates: [
      point(
        text('Please note'),
        text('For information only'),
        text('Nothing in this session is financial advice.'),
      ),
      poll(
        text('Time horizon'),
        text('How long do you invest for?'),
        text('Under a year'),
        text('1 to 5 years'),
        text('Longer'),
      ),
    ],
  },
  {
    name: text('Patient Education'),
    description: text('A privacy reminder for group sessions about health.'),
    category: 'healthcare',
    emoji: '🩺',
    color: '#38bdf8',
    templates: [
      point(
        text('Your privacy'),
        text('Keep health details out of the chat'),
        text('Everybody here can read it.'),
      ),
    ],
  },
]
