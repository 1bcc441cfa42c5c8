/*
 * Answers questions from staff in a chat and keeps each exchange. A question runs through the
 * matching tools, is stored together with its answer, and only then goes back as server-sent
 * events. The whole answer therefore exists before the first event is sent. Conversations are
 * looked up by id and owner together, so staff members continue only their own.
 */
import { Readable } from 'node:stream'
import { cutText, listOf, recordOf, trimmedTextOf } from '@protocol/fields'
import type { SupportChatMessage, SupportChatStreamEvent, SupportChatToolCall } from '@protocol/staff'
import { badRequest, notFound } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { pageWanted, type StaffCall, type StaffRoutes } from '../guard/staffRoutes'
import { PELLIX_TOOLS } from './pellixTools'

/** Each belongs to the staff member who began it. */
const CONVERSATIONS = recordKind<{ title: string; messages: SupportChatMessage[] }>('pellix-conversation', [
  ['ownerId', 'updatedAt'],
])

const LONGEST_QUESTION = 4000
const LONGEST_TITLE = 60
const WHAT_I_KNOW =
  'On this platform I answer by rules, from its own records. Ask me to **find** a user by name or email, or about **system health**, **costs** or **recent deploys**.'

/**
 * Runs the matching tools one after another, in the order of PELLIX_TOOLS and not of the words: a
 * question about costs and health gets health first. If a tool throws, the request ends before the
 * exchange is stored.
 */
async function answer(platform: Platform, question: string): Promise<SupportChatMessage> {
  const { nextId } = platform.records
  const toolCalls: SupportChatToolCall[] = []
  for (const { name, inputFor, run } of PELLIX_TOOLS) {
    const input = inputFor(question)
    // Tools without parameters return an empty object, which is truthy and lets them run. Only
    // null skips a tool.
    if (input)
      toolCalls.push({
        id: nextId(),
        name,
        input,
        output: await run(platform, input),
        status: 'completed',
      })
  }
  const content = toolCalls.map(({ output }) => output).join('\n\n') || WHAT_I_KNOW
  return { id: nextId(), role: 'assistant', content, toolCalls }
}

/**
 * Each tool call is directly followed by its result under the same id, and the text comes last.
 * The split keeps the line breaks, so "a\nb" becomes "a\n" and "b", and joining the pieces
 * restores the content exactly.
 */
function streamOf(conversationId: string, { toolCalls = [], content }: SupportChatMessage): Readable {
  const events: SupportChatStreamEvent[] = [
    { type: 'conversation_id', id: conversationId },
    ...toolCalls.flatMap(({ id, name, input, output }): SupportChatStreamEvent[] => [
      { type: 'tool_call', id, name, input },
      { type: 'tool_result', id, output, isError: false },
    ]),
    ...content.split(/(?<=\n)/).map((line) => ({ type: 'content' as const, content: line })),
  ]
  // JSON.stringify escapes line breaks, which keeps each event on one data line. The closing
  // [DONE] is not JSON, so a reader has to check for it before parsing.
  return Readable.from(
    [...events.map((event) => JSON.stringify(event)), '[DONE]'].map((data) => `data: ${data}\n\n`),
  )
}

/** The staff's chat bot and its stored conversations. */
export function pellixRoutes(routes: StaffRoutes, platform: Platform) {
  const conversations = platform.records.of(CONVERSATIONS)

  // A colleague's conversation gets the same answer as one that does not exist.
  function needOwn({ staff }: StaffCall, id: string) {
    const conversation = conversations.find({ id, ownerId: staff.user.id })
    if (!conversation) throw notFound('This conversation does not exist.')
    return conversation
  }

  routes.read('/chat/conversations', ({ staff, query }) => ({
    conversations: conversations
      .list({ ownerId: staff.user.id }, { ...pageWanted(query), orderBy: 'updatedAt', descending: true })
      .map(({ id, title }) => ({ id, title })),
  }))

  routes.read('/chat/conversations/:id', (call) => ({ messages: needOwn(call, call.param('id')).messages }))

  routes.ask('/chat', async (call, reply) => {
    // Only the newest message is read from the request. Earlier ones are taken from the store.
    const question = cutText(
      trimmedTextOf(recordOf(listOf(call.body.all.messages).at(-1)).content),
      LONGEST_QUESTION,
    )
    // This has to come before the conversation is created, or an empty question would leave an
    // empty conversation behind.
    if (!question) throw badRequest('Write a question first.')
    const named = call.body.text('conversationId')
    const { id } = named
      ? needOwn(call, named)
      : conversations.create({
          ownerId: call.staff.user.id,
          title: cutText(question, LONGEST_TITLE),
          messages: [],
        })
    const asked = { id: platform.records.nextId(), role: 'user', content: question } as const
    const answered = await answer(platform, question)
    // Read again after the tools have run, because another question in this conversation may have
    // been stored meanwhile. Appending to an earlier copy would drop it.
    const { messages } = conversations.need(id)
    conversations.update(id, { messages: [...messages, asked, answered] })
    return reply.type('text/event-stream').header('Cache-Control', 'no-store').send(streamOf(id, answered))
  })
}
