import type { SupportChatMessage, SupportChatStreamEvent } from '@protocol/staff'
import { readDataLines } from '@/lib/api/eventStream'
import { text } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { platformAdminApi } from '../client'

/** The conversation on screen. */
export interface PellixConversation {
  /** Null until the server has made one. */
  id: string | null
  messages: readonly SupportChatMessage[]
  isBusy: boolean
}

const EMPTY: PellixConversation = { id: null, messages: [], isBusy: false }

let lastLocalId = 0
const newLocalMessageId = () => `local-${++lastLocalId}`

/** The messages with one of them changed. An answer that is not among them yet is added first. */
function upsertChatMessage(
  messages: readonly SupportChatMessage[],
  id: string,
  change: (message: SupportChatMessage) => SupportChatMessage,
): SupportChatMessage[] {
  if (!messages.some((message) => message.id === id))
    return [...messages, change({ id, role: 'assistant', content: '' })]
  return messages.map((message) => (message.id === id ? change(message) : message))
}

/** A conversation after one event of an answer. Throws for the event that says the answer has failed. */
function applyEvent(
  conversation: PellixConversation,
  answerId: string,
  event: SupportChatStreamEvent,
): PellixConversation {
  const withAnswer = (change: (answer: SupportChatMessage) => Partial<SupportChatMessage>) => ({
    ...conversation,
    messages: upsertChatMessage(conversation.messages, answerId, (answer) => ({
      ...answer,
      ...change(answer),
    })),
  })
  switch (event.type) {
    case 'conversation_id':
      return { ...conversation, id: event.id }
    case 'content':
      return withAnswer(({ content }) => ({ content: content + (event.content ?? '') }))
    case 'tool_call':
      return withAnswer(({ toolCalls = [] }) => ({
        toolCalls: [
          ...toolCalls,
          { id: event.id, name: event.name, input: event.input ?? {}, status: 'running' },
        ],
      }))
    case 'tool_result':
      return withAnswer(({ toolCalls = [] }) => ({
        toolCalls: toolCalls.map((step) =>
          step.id === event.id
            ? {
                ...step,
                input: event.input ?? step.input,
                output: event.output,
                status: event.isError ? 'error' : 'completed',
              }
            : step,
        ),
      }))
    case 'error':
      throw new Error(event.error || text('Support chat failed'))
    default:
      return conversation
  }
}

async function* readSupportChatStream({ body }: Response): AsyncGenerator<SupportChatStreamEvent> {
  if (!body) throw new Error(text('No response body'))
  for await (const line of readDataLines(body)) {
    if (line !== '' && line !== '[DONE]') yield JSON.parse(line) as SupportChatStreamEvent
  }
}

/** The chat with Pellix. If another conversation is opened, the rest of an answer is ignored. */
export class PellixChat {
  readonly conversation = createLive(EMPTY)
  #showing = Symbol()

  startNew() {
    this.#showing = Symbol()
    this.conversation.set(EMPTY)
  }

  /** Shows a stored conversation. After a failure the one before stays. */
  async open(id: string) {
    this.#showing = Symbol()
    const change = this.#whileShown()
    change((shown) => ({ ...shown, isBusy: true }))
    try {
      const { messages = [] } = await platformAdminApi.chatConversation(id)
      change((shown) => ({ ...shown, id, messages }))
    } finally {
      change((shown) => ({ ...shown, isBusy: false }))
    }
  }

  /**
   * Asks a question, and shows the answer while it arrives. If that fails, the message replaces the
   * answer's text, and this rejects.
   */
  async send(question: string) {
    const change = this.#whileShown()
    const { id: conversationId, messages: earlier } = this.conversation.get()
    const asked = { role: 'user', content: question } as const
    const answerId = newLocalMessageId()
    change((shown) => ({
      ...shown,
      messages: [...shown.messages, { id: newLocalMessageId(), ...asked }],
      isBusy: true,
    }))
    try {
      // With what was said before, or a question such as "And her rooms?" means nothing.
      const messages = [...earlier, asked].map(({ role, content }) => ({ role, content }))
      const response = await platformAdminApi.streamChat({ messages, conversationId })
      for await (const event of readSupportChatStream(response))
        change((shown) => applyEvent(shown, answerId, event))
    } catch (failure) {
      const content =
        (failure instanceof Error && failure.message) || text('Support chat failed. Please try again.')
      change((shown) => ({
        ...shown,
        messages: upsertChatMessage(shown.messages, answerId, (answer) => ({ ...answer, content })),
      }))
      throw failure
    } finally {
      change((shown) => ({ ...shown, isBusy: false }))
    }
  }

  /** A function that changes the shown conversation, and does nothing once another one is shown. */
  #whileShown() {
    const showing = this.#showing
    return (change: (shown: PellixConversation) => PellixConversation) => {
      if (showing === this.#showing) this.conversation.set(change(this.conversation.get()))
    }
  }
}
