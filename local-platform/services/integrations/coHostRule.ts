/*
 * Answers the questions of a co-host without a language model. The rule reads the question and
 * three figures from labelled lines of the prompt, then takes the first entry of a pattern table
 * that fits the question. An entry holds either a finished text or the function that picks a text
 * by the figures. The same function serves questions that no pattern fits.
 */
import { text } from '@/lib/language/text'
import type { ModelRule } from './answerModelRequest'

const NEXT_QUESTIONS = [
  text('How does attribution work?'),
  text('Promotion tips'),
  text('Analyze my performance'),
  text('How to increase conversions'),
]

interface Figures {
  hasLinks: boolean
  clicks: number
  conversions: number
}

/**
 * The checks follow a visitor's way from link to click to conversion, so the first stage without a
 * result decides. With links, 12 clicks and 0 conversions, the host's co-worker reads the advice
 * about people who open the link but don't take part.
 */
function judgeFigures({ hasLinks, clicks, conversions }: Figures): string {
  if (!hasLinks)
    return text('There is nothing to measure yet: you get a smart link as soon as a host adds you to a room.')
  if (clicks === 0)
    return text(
      'Nobody has opened your link yet. Send it to five people who know you, and watch the first clicks arrive.',
    )
  if (conversions === 0)
    return text(
      'People open your link, but nobody has taken part yet. Say what they will get out of the session, and when it starts.',
    )
  return text(
    'Your link works: clicks turn into conversions. The Analytics tab shows the room with the best rate; promote that one first.',
  )
}

/** The first subject that a question mentions gives the answer. */
const ANSWERS: readonly [subject: RegExp, answer: string | typeof judgeFigures][] = [
  [/not now|later|no thanks/i, text('No problem. I am here whenever you need me.')],
  [
    /around|tour/i,
    text(
      'Overview shows your badges and rooms. My Smart Links has a link for each room, ready to copy. Recent Activity and Analytics show what each room brought.',
    ),
  ],
  [/analy|perform|progress|working/i, judgeFigures],
  [
    /attribut|track|atribu/i,
    text(
      'Your link carries a code of your own. Whoever opens it counts as your click, and as your conversion once they join the session within a day.',
    ),
  ],
  [
    /conver/i,
    text(
      'Share your link shortly before the session, name one thing that people will learn, and remind them when it begins.',
    ),
  ],
  [
    /promot|tips|practice|share|click/i,
    text(
      'Post your link where your audience already is: your newsletter, your profile, your video descriptions. A personal sentence works better than a bare link.',
    ),
  ],
  [
    /link|guide|start|enlace/i,
    text(
      'You get a smart link for each room that a host adds you to. Open My Smart Links, press Copy Link, and share it.',
    ),
  ],
]

/** The assistant of the co-host dashboard. */
export const CO_HOST_MODEL_RULE: ModelRule = {
  fields: ['message', 'suggestions'],
  answer({ prompt }) {
    // The `m` flag lets `^` and `$` match at each line. A label goes into the pattern unescaped,
    // so it must not contain regex characters. The first matching line wins, and a missing one
    // gives ''.
    const line = (label: string) => new RegExp(`^(?:- )?${label}: (.*)$`, 'm').exec(prompt)?.[1] ?? ''
    const question = line('User question')
    // A missing line becomes false or 0 here, because `Number('')` is 0.
    const figures = {
      hasLinks: line('Has links') === 'true',
      clicks: Number(line('Total clicks')),
      conversions: Number(line('Total conversions')),
    }
    // The order of the table decides, not that of the words: "tips for more conversions" gets the
    // answer about conversions, whose entry stands before the one for tips.
    const answer = ANSWERS.find(([subject]) => subject.test(question))?.[1] ?? judgeFigures
    return {
      message: typeof answer === 'string' ? answer : answer(figures),
      suggestions: NEXT_QUESTIONS.filter((next) => next !== question),
    }
  },
}
