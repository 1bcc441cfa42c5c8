/*
 * Finds the mood, the topics and the most active writers of a chat by word lists and simple
 * points. `extractChatTopics` counts people for each topic, and its result is the input of
 * `buildInsightSuggestions`, which keeps the topics with enough people and adds a priority and an
 * action. Sentiments and the ranking are worked out from the messages independently. All functions
 * are pure and return new arrays, so callers can memoize them by their input.
 */
import type { ElementKind } from '@/lib/elements/elementKinds'
import { text } from '@/lib/language/text'

export type ChatSentiment = 'excited' | 'confused' | 'positive' | 'negative' | 'neutral'

/**
 * `type` tells the cases apart, and only `activate_element` has an `elementType`. The action is
 * data and does nothing by itself; whoever receives it has to carry it out.
 */
export type InsightAction =
  | { type: 'activate_element'; elementType: ElementKind }
  | { type: 'screen_share' }
  | { type: 'lead_capture' }

/** What the insights read of a chat message. */
export interface InsightMessage {
  /**
   * Comes before `userId` when people are told apart, so one account with several participant ids
   * counts as one person.
   */
  accountUserId?: string | null
  /** The participant id of who wrote it. */
  userId?: string
  /**
   * Stands in as the identity only when both ids are missing or empty.
   */
  user?: string
  message?: string
  /**
   * Only their number is used, which is why the entries can be of any shape.
   */
  reactions?: readonly unknown[]
}

/**
 * Taken from the table, so a new entry there is counted and listed without a change to this type.
 */
export type ChatTopic = keyof typeof CHAT_TOPICS

/**
 * The number of different people, not messages, from which a topic earns a suggestion.
 */
const SUGGESTED_FROM = 3

/** The first list with a word that stands anywhere in a message decides. */
const SENTIMENT_WORDS: readonly [ChatSentiment, readonly string[]][] = [
  ['excited', ['wow', '!', 'omg', 'incredible', 'fantastic', '🔥', '✨']],
  ['confused', ['?', 'confused', 'unclear', 'understand', 'explain', 'what', 'how']],
  [
    'positive',
    [
      'great',
      'love',
      'awesome',
      'amazing',
      'excellent',
      'perfect',
      'thanks',
      'helpful',
      '👍',
      '❤\uFE0F',
      '🎉',
    ],
  ],
  ['negative', ['bad', 'hate', 'terrible', 'poor', 'worst', 'disappointed', 'issue', 'problem']],
]

const activate = (elementType: ElementKind): InsightAction => ({ type: 'activate_element', elementType })

/** What a chat may be about, and what a host can do about it. */
export const CHAT_TOPICS = {
  pricing: {
    words: /\b(pric(e|es|ing)|costs?|how much|discounts?|expensive|precios?|preços?)\b/i,
    name: text('Pricing'),
    title: text('{count} people asking about pricing'),
    description: text('Perfect time to show pricing packages or checkout element'),
    action: activate('checkout'),
  },
  features: {
    words: /\b(features?|capabilit(y|ies)|functionality|can it|does it|funciones|funcionalidades?)\b/i,
    name: text('Features'),
    title: text('{count} questions about features'),
    description: text('Consider showing a product showcase or demo'),
    action: activate('product_showcase'),
  },
  demo: {
    words: /\b(demos?|demonstrat\w+|show (me|us)|walkthrough|in action)\b/i,
    name: text('Demo'),
    title: text('{count} requests for demo'),
    description: text('Start screen share or activate presentation'),
    action: { type: 'screen_share' } as InsightAction,
  },
  comparison: {
    words: /\b(compar\w+|versus|vs|alternatives?|competitors?|better than|difference)\b/i,
    name: text('Comparison'),
    title: text('{count} comparison questions'),
    description: text('Show comparison slides or talking points'),
    action: activate('talking_point'),
  },
  integration: {
    words: /\b(integra\w+|api|webhooks?|plugins?|crm)\b/i,
    name: text('Integration'),
    title: text('{count} integration questions'),
    description: text('Display integration capabilities or API docs'),
    action: activate('web_overlay'),
  },
  support: {
    words: /\b(support|help|assistance|trouble|not working|soporte|suporte|ayuda|ajuda)\b/i,
    name: text('Support'),
    title: text('{count} support requests'),
    description: text('Consider sharing support contact or scheduling follow-up'),
    action: { type: 'lead_capture' } as InsightAction,
  },
}

/**
 * The order of the lists matters more than the number of matches: "Thanks, great demo!" is excited
 * and not positive, because "!" is in the first list. A missing or empty message matches nothing
 * and is neutral.
 */
export function classifyChatSentiment(message = ''): ChatSentiment {
  const lower = message.toLowerCase()
  return SENTIMENT_WORDS.find(([, words]) => words.some((word) => lower.includes(word)))?.[0] ?? 'neutral'
}

/** How many messages have each sentiment, in the order in which they first occur. */
export function countSentiments(messages: readonly InsightMessage[]): [ChatSentiment, number][] {
  // A `Map` keeps a key in the place where it was first set, even when its value changes.
  // Positive, neutral, positive thus gives positive 2, then neutral 1.
  const counts = new Map<ChatSentiment, number>()
  for (const sentiment of messages.map(({ message }) => classifyChatSentiment(message)))
    counts.set(sentiment, (counts.get(sentiment) ?? 0) + 1)
  return [...counts]
}

/** Two people may have one name. */
const personOf = ({ accountUserId, userId, user }: InsightMessage) => accountUserId || userId || user

/** How many people bring up each topic, the most frequent first. */
export function extractChatTopics(messages: readonly InsightMessage[]): [ChatTopic, number][] {
  // One message can count for several topics: "How much is the demo?" is about both pricing and
  // the demo.
  const countOf = (topic: ChatTopic) => {
    // The patterns must stay without the `g` flag. With it, `test` would remember its position
    // between messages and miss matches.
    const asking = messages.filter(({ message = '' }) => CHAT_TOPICS[topic].words.test(message))
    // The set counts a person who asks three times once. Messages without any id or name share one
    // key and so count as one person together.
    return new Set(asking.map(personOf)).size
  }
  // Sorting is stable, so topics with the same count keep the order of `CHAT_TOPICS`.
  return (Object.keys(CHAT_TOPICS) as ChatTopic[])
    .map((topic): [ChatTopic, number] => [topic, countOf(topic)])
    .filter(([, count]) => count > 0)
    .toSorted((one, other) => other[1] - one[1])
}

/**
 * Suggestions start at `SUGGESTED_FROM`, so in practice 3 and 4 people are low, 5 to 9 medium, and
 * 10 or more high.
 */
function priorityOf(count: number) {
  if (count >= 10) return 'high'
  return count >= 5 ? 'medium' : 'low'
}

export type InsightSuggestion = ReturnType<typeof buildInsightSuggestions>[number]

/**
 * Keeps the order of `topics`, so the most frequent comes first when they come from
 * `extractChatTopics`. Each call makes new objects, which matters to callers that compare
 * suggestions by identity.
 */
export function buildInsightSuggestions(topics: readonly [ChatTopic, number][]) {
  return topics
    .filter(([, count]) => count >= SUGGESTED_FROM)
    .map(([topic, count]) => {
      const { title, description, action } = CHAT_TOPICS[topic]
      return {
        topic,
        count,
        priority: priorityOf(count),
        title,
        titleVars: { count },
        description,
        action,
      } as const
    })
}

/** Two points for a message, three more for a question, one for each reaction; the highest score first. */
export function rankEngagedChatters(messages: readonly InsightMessage[]): { user: string; score: number }[] {
  const chatters = new Map<unknown, { user: string; score: number }>()
  for (const written of messages) {
    const { user = '', message = '', reactions = [] } = written
    const { score = 0 } = chatters.get(personOf(written)) ?? {}
    // A message with a question mark and two reactions earns 2 + 2 + 3 = 7 points. Several
    // question marks in one message still add 3 only once.
    const points = 2 + reactions.length + (message.includes('?') ? 3 : 0)
    // The name is taken from the person's latest message, while the score adds up over all of
    // them. Without a name it is empty, and the display has to find a substitute.
    chatters.set(personOf(written), { user, score: score + points })
  }
  // With equal scores, whoever wrote first stays ahead.
  return [...chatters.values()].toSorted((one, other) => other.score - one.score)
}
