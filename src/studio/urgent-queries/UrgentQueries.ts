import type { ChatMessage } from '@/audience/chat/messages/chatMessage'
import { isOwnMessage } from '@/audience/chat/store/chatPeople'
import { createLive } from '@/lib/live/Live'
import { chatOf, chatPreferencesOf } from '../panels/chat/chatOf'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import { watch } from '../state/watch'

const PRESSING_WORDS =
  /\b(urgent(e|ly)?|emergency|emerg[eê]ncia|asap|socorro|(need|please) help|help me|(necesito|preciso de) a[yj]uda|no (sound|audio)|not working)\b/i
const CANNOT_FOLLOW =
  /\b(can[’']?t|cannot|no (puedo|se)|não (consigo|dá para)) (hear|see|join|pay|escuch\w+|oír|oye|ver?|ouvir|entrar|pagar)\b/i

/** Whether a message calls for help, or says that somebody cannot take part. */
export const isUrgentText = (words = ''): boolean => PRESSING_WORDS.test(words) || CANNOT_FOLLOW.test(words)

/** The assistant may repeat somebody's call for help, and needs none herself. */
const isUrgent = ({ isDeleted, isOxa, message }: ChatMessage) => !isDeleted && !isOxa && isUrgentText(message)

/** The urgent chat messages that the host has neither answered nor dismissed, the oldest first. */
export const urgentQueriesOf = studioPart(() => createLive<readonly ChatMessage[]>([]))

/** Queues urgent messages from now on. One that is deleted, cleared away or edited into something harmless leaves. */
export function followUrgentQueries(studio: Studio, signal: AbortSignal): void {
  const { messages, people, findMessage } = chatOf(studio)
  const preferences = chatPreferencesOf(studio)
  const queue = urgentQueriesOf(studio)
  const seen = new Set(messages.get().map(({ id }) => id))
  const alerts = (message: ChatMessage) =>
    !message._historyReplay && !message.edited && isUrgent(message) && !isOwnMessage(people.get(), message)
  const follow = (all: readonly ChatMessage[]) => {
    const fresh = all.filter(({ id }) => !seen.has(id))
    for (const { id } of fresh) seen.add(id)
    if (!preferences.get().urgentQueries) return
    const before = queue.get()
    const kept = before.flatMap(({ id }) => findMessage(id) ?? []).filter(isUrgent)
    const after = [...kept, ...fresh.filter(alerts)]
    if (after.length !== before.length || after.some((one, index) => one !== before[index])) queue.set(after)
  }
  watch(messages, (all) => all, follow, signal)
  watch(
    preferences,
    ({ urgentQueries }) => urgentQueries,
    (isOn) => isOn || queue.set([]),
    signal,
  )
  signal.addEventListener('abort', () => queue.set([]))
}
