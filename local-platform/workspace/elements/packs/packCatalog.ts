import type { AnyRecord } from '@protocol/fields'

type PackTemplate = readonly [type: string, name: string, config: AnyRecord]

export interface Pack {
  name: string
  description: string
  category: string
  emoji: string
  color: string
  templates: readonly PackTemplate[]
}

const designed = (preset: string, zone: string, content: AnyRecord) => ({
  ...content,
  design: { v: 2, preset, motion: 'lively', zone },
})
const point = (name: string, headline: string, tagline: string): PackTemplate => [
  'talking_point',
  name,
  designed('studio', 'lower', { kicker: name, headline, tagline }),
]
const poll = (name: string, question: string, ...answers: string[]): PackTemplate => [
  'poll',
  name,
  designed('studio', 'right', {
    question,
    poll_type: 'multiple_choice',
    options: answers.map((text) => ({ text })),
  }),
]
const countdown = (name: string, label: string, durationMinutes: number, endLabel: string): PackTemplate => [
  'timer',
  name,
  designed('spotlight', 'center', { label, durationMinutes, endLabel }),
]
const signUp = (name: string, headline: string, tagline: string): PackTemplate => [
  'lead_capture',
  name,
  designed('editorial', 'right', { headline, tagline, buttonText: 'Sign me up' }),
]
const wheel = (name: string, headline: string, ...labels: string[]): PackTemplate => [
  'spin_wheel',
  name,
  designed('spotlight', 'center', { headline, segments: labels.map((label) => ({ label })) }),
]

/** The packs of the marketplace. Every element works as it is: none needs a link, a price or a file. */
export const PACKS: readonly Pack[] = [
  {
    name: 'Show Essentials',
    description: 'Open, pause and close any session: countdowns, a welcome, questions and feedback.',
    category: 'core',
    emoji: '🎬',
    color: '#7c3aed',
    templates: [
      countdown('Opening countdown', 'Starting in', 5, 'Here we go'),
      point('Say hello', 'Glad you are here', 'Tell us in the chat where you are joining from.'),
      poll('First time?', 'Is this your first time with us?', 'Yes, first time', 'I have been before'),
      countdown('Short break', 'Back in', 10, 'Welcome back'),
      point('Question time', 'Ask us anything', 'Put your question in the chat.'),
      poll('Closing feedback', 'How useful was today?', 'Very useful', 'Somewhat useful', 'Not for me'),
    ],
  },
  {
    name: 'Market Watch',
    description: 'A running price ticker and a sentiment poll for crypto shows.',
    category: 'blockchain',
    emoji: '⛓️',
    color: '#f59e0b',
    templates: [
      ['crypto_ticker', 'Top coins', { symbols: ['BTC', 'ETH', 'SOL'] }],
      poll('Market mood', 'Where is the market heading this month?', 'Up', 'Sideways', 'Down'),
    ],
  },
  {
    name: 'Open House',
    description: 'Guide a virtual tour and collect requests for private viewings.',
    category: 'real_estate',
    emoji: '🏡',
    color: '#0891b2',
    templates: [
      poll('Next stop', 'What shall we look at next?', 'Kitchen', 'Bedrooms', 'Garden'),
      poll('Moving plans', 'When do you plan to move?', 'Within 3 months', 'This year', 'Just looking'),
      signUp('Private viewing', 'See it in person', 'Leave your email and we will arrange a viewing.'),
    ],
  },
  {
    name: 'Coaching Circle',
    description: 'Check in, give time to reflect, and invite people to a first call.',
    category: 'coach',
    emoji: '🧭',
    color: '#ec4899',
    templates: [
      poll('Check-in', 'How are you arriving today?', 'Energised', 'Curious', 'A little tired'),
      countdown('Reflection', 'Time to reflect', 3, 'Come back when ready'),
      point('Your next step', 'What will you do this week?', 'Write it in the chat.'),
      signUp('Discovery call', 'Let’s talk one to one', 'Leave your email to book a first call.'),
    ],
  },
  {
    name: 'Creator Live',
    description: 'Let your audience steer the stream, and turn viewers into subscribers.',
    category: 'content_creator',
    emoji: '🎙️',
    color: '#ef4444',
    templates: [
      poll('You decide', 'What should the next episode be?', 'Tutorial', 'Interview', 'Behind the scenes'),
      wheel('Challenge wheel', 'What happens next?', 'Hot take', 'Story time', 'Speed round', 'Chat decides'),
      signUp('Newsletter', 'Never miss a stream', 'One email before every show.'),
    ],
  },
  {
    name: 'Flash Sale',
    description: 'A deadline, a prize wheel and a waiting list for live shopping.',
    category: 'ecommerce',
    emoji: '🛍️',
    color: '#00c853',
    templates: [
      countdown('Sale countdown', 'Offer ends in', 15, 'Offer closed'),
      wheel('Prize wheel', 'Spin to win', '10% off', 'Free shipping', 'Mystery gift', 'Try again'),
      signUp('Restock list', 'Sold out?', 'We will write as soon as it is back.'),
    ],
  },
  {
    name: 'Interval Class',
    description: 'Work and rest timers, and an effort check for live workouts.',
    category: 'fitness',
    emoji: '🏋️',
    color: '#f97316',
    templates: [
      countdown('Work interval', 'Work', 0.75, 'Rest'),
      countdown('Rest interval', 'Rest', 0.25, 'Go'),
      poll('Effort check', 'How hard was that round?', 'Easy', 'Just right', 'Very hard'),
    ],
  },
  {
    name: 'Classroom',
    description: 'Time group work and see who is following before you move on.',
    category: 'education',
    emoji: '🎓',
    color: '#2563eb',
    templates: [
      poll('Pace check', 'How is the pace?', 'Too slow', 'Just right', 'Too fast'),
      countdown('Group work', 'Group work', 10, 'Time is up'),
      poll('Exit ticket', 'Could you explain today’s topic to a friend?', 'Yes', 'Almost', 'Not yet'),
    ],
  },
  {
    name: 'Investor Briefing',
    description: 'A disclaimer and an audience poll for talks about money.',
    category: 'finance',
    emoji: '📈',
    color: '#0d9488',
    templates: [
      point('Please note', 'For information only', 'Nothing in this session is financial advice.'),
      poll('Time horizon', 'How long do you invest for?', 'Under a year', '1 to 5 years', 'Longer'),
    ],
  },
  {
    name: 'Patient Education',
    description: 'A privacy reminder for group sessions about health.',
    category: 'healthcare',
    emoji: '🩺',
    color: '#38bdf8',
    templates: [point('Your privacy', 'Keep health details out of the chat', 'Everybody here can read it.')],
  },
]
