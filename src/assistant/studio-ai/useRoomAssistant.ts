/*
 * Holds the side conversation between one user and the room assistant in component state. A
 * question is added to the turns at once, checked for urgent words, sent to the model with a fresh
 * reading of the room, and followed by an answer or a worded failure. While an answer is awaited,
 * further questions are ignored.
 */
import { useState } from 'react'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import { askModel } from '@/lib/model/askModel'
import { roomAssistantErrorText } from './modelFailures'
import { buildRoomAssistantPrompt, type RoomFacts } from './roomPrompts'

const ROOM_ASSISTANT_FALLBACK_TEXT = text(
  "I couldn't come up with an answer. Try rephrasing, or ask the host.",
)
/**
 * Looked for anywhere in the lower-cased question, so these must be lower case, and "issues" fits
 * as well as "issue".
 */
const ROOM_ASSISTANT_URGENT_WORDS = [
  'urgent',
  'emergency',
  'help',
  'issue',
  'problem',
  'not working',
  'broken',
  'error',
  'stuck',
  "can't",
  "won't",
]

export interface RoomAssistantMessage {
  role: 'user' | 'assistant'
  content: string
  timestamp: string
  /**
   * Set when the user is not signed in or the request failed. An empty answer from the model sets
   * `isFallback` instead.
   */
  error?: boolean
  isFallback?: boolean
  /** The host has been told of the question that this answers. */
  isUrgent?: boolean
}

export interface RoomAssistantInputs {
  isAuthenticated: boolean
  /** Read when a question is asked. */
  readRoom: () => RoomFacts
  /** Tells the host about an urgent question. Returns whether that worked. */
  onFlagUrgent?: (query: { message: string; timestamp: string; reason: string }) => boolean
}

/** A side conversation about the room, one question at a time. Nothing of it is kept on the server. */
export function useRoomAssistant({ isAuthenticated, readRoom, onFlagUrgent }: RoomAssistantInputs) {
  const [turns, setTurns] = useState<readonly RoomAssistantMessage[]>([])
  const [isWaiting, setWaiting] = useState(false)
  const [typed, setTyped] = useState('')
  // Adds to the latest list and not to the one this render saw, because the answer is appended
  // after an await and the question must still be there.
  const append = (turn: Omit<RoomAssistantMessage, 'timestamp'>) => {
    const timestamp = new Date().toISOString()
    setTurns((before) => [...before, { ...turn, timestamp }])
  }
  // Gives true only when a word fits, a handler exists and the handler reports success. Otherwise
  // the result is false or undefined, and the answer does not claim that the host was told.
  const flagIfUrgent = (message: string) =>
    ROOM_ASSISTANT_URGENT_WORDS.some((word) => message.toLowerCase().includes(word)) &&
    onFlagUrgent?.({ message, timestamp: new Date().toISOString(), reason: 'AI detected urgent query' })

  async function ask() {
    const question = typed.trim()
    if (!question || isWaiting) return
    if (!isAuthenticated)
      return append({ role: 'assistant', content: text('Sign in to use the assistant.'), error: true })
    append({ role: 'user', content: question })
    setTyped('')
    setWaiting(true)
    // Runs before the request, so the host hears of an urgent question even when the model then
    // fails.
    const isUrgent = flagIfUrgent(question)
    try {
      // `turns` is still the list from before this question was appended, so the question appears
      // once in the prompt and not also in its history. An error thrown while reading the room
      // lands in the catch too.
      const answer = await askModel(buildRoomAssistantPrompt(question, readRoom(), turns))
      append({
        role: 'assistant',
        content: answer || ROOM_ASSISTANT_FALLBACK_TEXT,
        isFallback: !answer,
        isUrgent,
      })
    } catch (error) {
      logger.error('AI assistant error:', error)
      append({ role: 'assistant', content: roomAssistantErrorText(error), error: true })
    }
    // Reached after success and failure alike, since the catch does not throw again. Without it no
    // further question could be asked.
    setWaiting(false)
  }
  return { turns, isWaiting, typed, setTyped, ask }
}
