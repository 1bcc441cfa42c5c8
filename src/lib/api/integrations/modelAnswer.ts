/*
 * Gets a JSON value out of a language model's answer record, or throws an error worded for the
 * user. The model's own text is parsed first, as it stands and then cut down to its JSON part.
 * When both parses fail, the answer's `parsed` record is used, and only after that do `truncated`
 * and `empty` choose the message, so a usable value wins over these flags.
 */
import { isRecord, type AnyRecord } from '@protocol/fields'
import { textField } from '@/lib/api/answers'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'

/** Models like to wrap their JSON in a code block or in a polite sentence. */
function cutOutJson(modelText: string): string {
  const fenced = /```(?:json)?\s*([\s\S]*?)```/i.exec(modelText)?.[1] ?? modelText
  const start = fenced.search(/[[{]/)
  const end = Math.max(fenced.lastIndexOf(']'), fenced.lastIndexOf('}'))
  // `Sure: {"a":1}.` has its first bracket at 6 and its last at 12, so `{"a":1}` is left.
  return start >= 0 && end > start ? fenced.slice(start, end + 1) : fenced.trim()
}

function parseModelText(modelText: string): unknown {
  try {
    // The uncut text goes first because cutting can spoil valid JSON: the string `"see [1]"` would
    // become the list `[1]`.
    return JSON.parse(modelText)
  } catch {
    return JSON.parse(cutOutJson(modelText))
  }
}

function describeUnreadable(answer: AnyRecord, modelText: unknown): string {
  const parseError = textField(answer, 'parse_error_message')
  const details = [
    answer.parse_error ? 'parsing failed' : '',
    parseError ? `error: ${parseError}` : '',
    ...(typeof modelText === 'string'
      ? [`response length: ${modelText.length} chars`, `starts with: ${modelText.slice(0, 100)}...`]
      : []),
  ].filter(Boolean)
  return details.length > 0
    ? `AI returned an invalid response (${details.join(', ')}). Please try again.`
    : text('AI returned an invalid response. Please try again.')
}

/** The JSON value that a language model was asked for. Throws what to tell the user when there is none. */
export function readModelJson(answer: AnyRecord): unknown {
  // `||` also passes over an empty `response`, so that `text` gets its turn.
  const modelText = answer.response || answer.text
  if (typeof modelText === 'string' && modelText) {
    try {
      return parseModelText(modelText)
    } catch (error) {
      const reason = error instanceof Error ? error.message : error
      logger.debug('Client-side JSON parse failed, trying server-parsed response:', reason)
    }
  }
  if (isRecord(answer.parsed)) return answer.parsed
  if (answer.truncated)
    throw new Error(text('AI response was too long and got cut off. Try a simpler request.'))
  if (answer.empty) {
    throw new Error(
      text('AI returned an empty response. The request may have been blocked. Please try again.'),
    )
  }
  throw new Error(describeUnreadable(answer, modelText))
}
