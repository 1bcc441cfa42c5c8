/*
 * Runs the conversation of the co-host assistant: a welcome, nudges after a pause, and answers
 * from a language model. The figures decide whether help is needed, and from that follow the first
 * view and whether a timer for nudges runs. Nudges, questions and answers all go through `append`
 * into one list of messages, whose length in turn limits which nudges still apply.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { listOf, recordOf, textOf } from '@protocol/fields'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { text, type TranslationValues } from '@/lib/language/translate'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import type { CoHostFigures, CoHostRoom } from './coHostRooms'

/**
 * `content` keeps placeholders such as {count}, and `vars` holds their values. So 5 and later 9
 * clicks give the same content, and `chooseNudge` can tell that this was said before.
 */
export interface AssistantMessage {
  role: 'user' | 'assistant'
  content: string
  suggestions?: readonly string[]
  vars?: TranslationValues
}

const NUDGE_AFTER_MS = 3_000
const MAX_SUGGESTIONS = 3

const says = (content: string, ...suggestions: string[]): AssistantMessage => ({
  role: 'assistant',
  content,
  suggestions,
})

const WELCOME = says(
  text(
    "I'm your co-host assistant! I'll help you get started with attribution tracking and smart links. Want a quick tour?",
  ),
  text('Show me around'),
  text('How does attribution work?'),
  text('How do I get a link?'),
)
const NO_LINK = says(
  text('You have no smart links yet. Would you like help getting started?'),
  text('Yes, guide me'),
  text('Explain attribution first'),
  text('Not now'),
)
const TIPS = says(
  text(
    'Great! You have a link. Here are some tips to get your first clicks:\n\n1. Share on social media\n2. Add to your email signature\n3. Include in video descriptions\n4. Post in community forums\n\nNeed help with promotion strategies?',
  ),
  text('Promotion tips'),
  text('Best practices'),
  text('Track my progress'),
)
const TROUBLE = says(
  text(
    "I'm having trouble connecting right now. Try asking: How do smart links work? or What's attribution tracking?",
  ),
)

function clicksNudge(count: number): AssistantMessage {
  const content =
    count === 1
      ? text(
          "You're getting clicks! 🎉 You have {count} click so far. Let's optimize your conversion rate. Want some tips?",
        )
      : text(
          "You're getting clicks! 🎉 You have {count} clicks so far. Let's optimize your conversion rate. Want some tips?",
        )
  return {
    ...says(
      content,
      text('How to increase conversions'),
      text('Analyze my performance'),
      text("What's working?"),
    ),
    vars: { count },
  }
}

/** What to say after a pause. No nudge comes twice. */
export function chooseNudge(
  { hasLinks, totalClicks, totalConversions }: CoHostFigures,
  messages: readonly AssistantMessage[],
): AssistantMessage | null {
  // The first case that applies wins. Each also has a limit on the number of messages, so nudges
  // stop once a conversation is under way.
  const cases: [applies: boolean, nudge: AssistantMessage][] = [
    [!hasLinks && messages.length === 0, NO_LINK],
    [hasLinks && totalClicks === 0 && messages.length < 2, TIPS],
    [totalClicks > 0 && totalConversions === 0 && messages.length < 3, clicksNudge(totalClicks)],
  ]
  const nudge = cases.find(([applies]) => applies)?.[1]
  // A nudge that was already said gives null; later cases are not tried in its place.
  return nudge && !messages.some(({ content }) => content === nudge.content) ? nudge : null
}

async function askAssistant(
  question: string,
  figures: CoHostFigures,
  room?: CoHostRoom,
): Promise<AssistantMessage> {
  // The prompt holds this one question and the figures, not the earlier messages. Runs of white
  // space become single spaces, which keeps the question on its own line.
  const prompt = [
    'You are an assistant for co-hosts on a live-streaming platform. You speak with a co-host who has these figures:',
    `- Has links: ${figures.hasLinks}`,
    `- Total clicks: ${figures.totalClicks}`,
    `- Total conversions: ${figures.totalConversions}`,
    `- Co-host status: ${room?.status || 'active'}`,
    '',
    `User question: ${question.replace(/\s+/g, ' ')}`,
    '',
    'Give helpful, concise guidance about attribution tracking, smart links, best practices and next steps. Be encouraging and actionable.',
  ].join('\n')
  const properties = {
    message: { type: 'string' },
    suggestions: { type: 'array', items: { type: 'string' } },
  }
  // A failed request becomes null and then, for want of a message, `TROUBLE`. The caller therefore
  // gets something to append in either case.
  const answer = await integrationsApi.Core.InvokeLLM<unknown>({
    prompt,
    response_json_schema: { type: 'object', properties },
  }).catch(() => null)
  const { message, suggestions } = recordOf(answer)
  if (!textOf(message)) return TROUBLE
  // Blank suggestions are dropped before the cut, so they take none of the three places.
  return says(textOf(message), ...listOf(suggestions).map(textOf).filter(Boolean).slice(0, MAX_SUGGESTIONS))
}

/** The conversation with a co-host. On a narrow screen it never opens by itself. */
export function useCoHostAssistant(figures: CoHostFigures, room?: CoHostRoom) {
  const { hasLinks, totalClicks, totalConversions } = figures
  const needsHelp = !hasLinks || totalClicks === 0
  const isNarrow = useIsNarrowViewport()
  const welcomes = needsHelp && !isNarrow
  // The initial view and messages are read on the first render only. Figures that arrive later do
  // not open the panel here or take the welcome back, so the hook should first run with figures
  // that are known.
  const [view, setView] = useState<'closed' | 'open' | 'minimized'>(welcomes ? 'open' : 'closed')
  const [messages, setMessages] = useState<readonly AssistantMessage[]>(welcomes ? [WELCOME] : [])
  const [isPending, setIsPending] = useState(false)
  // Two presses can come before the next render.
  const isAsking = useRef(false)
  // Builds on the latest list, because an answer may arrive several renders after its question.
  const append = (message: AssistantMessage) => setMessages((before) => [...before, message])

  // Sees the figures and messages of the moment the timer fires. The comparison with `NO_LINK`
  // works by identity, as `chooseNudge` returns that constant itself.
  const nudge = useEffectEvent(() => {
    const message = chooseNudge(figures, messages)
    if (message) append(message)
    if (message === NO_LINK && !isNarrow) setView('open')
  })
  // Each change of a dependency clears the timer and starts the three seconds anew, so a nudge
  // comes only after a quiet spell. A new message counts as such a change.
  useEffect(() => {
    const timer = needsHelp ? setTimeout(() => nudge(), NUDGE_AFTER_MS) : undefined
    return () => clearTimeout(timer)
  }, [needsHelp, hasLinks, totalClicks, totalConversions, messages.length, isNarrow])

  /** Returns whether the question was taken. */
  function ask(question: string): boolean {
    // The ref is set at once, while `isPending` changes only with the next render. The question is
    // appended before the request starts, so its answer always follows it.
    if (!question.trim() || isAsking.current) return false
    isAsking.current = true
    setIsPending(true)
    append({ role: 'user', content: question.trim() })
    void askAssistant(question, figures, room)
      .then(append)
      .finally(() => {
        isAsking.current = false
        setIsPending(false)
      })
    return true
  }
  return { view, setView, messages, isPending, needsHelp, ask }
}
