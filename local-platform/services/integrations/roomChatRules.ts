/*
 * Answers questions about a room and summarizes its chat by searching and counting words, without
 * a language model. The prompt carries chat, roster and room details between tags, from which
 * lines are read as pairs of name and words. A summary ranks messages by how often their subjects
 * occur in the whole chat. Other questions are answered from the roster, from matching chat lines
 * or from the room details, in this order.
 */
import { subjectsOf } from '../../workspace/recordings/words/writeNotes'

const MAX_POINTS = 5
/** The limit is low because each subject is searched for in the whole chat. */
const MAX_SUBJECTS = 20
const FOLLOW_UP = /\b(please|send|follow[- ]up|share the|i will|i'll|we will|we'll|need to|let's|to-?do)\b/i
/**
 * The emoji stand outside the `\b` group, because there is no word boundary between a space and an
 * emoji.
 */
const PLEASED = /\b(great|love|awesome|amazing|excellent|perfect|thanks?|helpful|wow)\b|👍|🎉|🔥/iu
const DISPLEASED = /\b(bad|hate|terrible|poor|disappointed|issue|problem|broken|confus\w+)\b/i
/**
 * Words that belong to the asking and not to the subject. Searching for them would find unrelated
 * messages.
 */
const QUESTION_WORDS = new Set(['about', 'anyone', 'anybody', 'someone', 'there', 'which', 'where', 'asked'])

interface Entry {
  name: string
  said: string
}

/** The lines of the form "name: words" between two tags. Notes and markers have another form. */
function readFenced(prompt: string, tag: string): Entry[] {
  // Without the tag, `rest` is empty and the result is an empty list. The line break is part of
  // the separator, so the tag counts only at the end of a line.
  const [, rest = ''] = prompt.split(`<untrusted-${tag}>\n`, 2)
  const [content = ''] = rest.split(`\n</untrusted-${tag}>`, 1)
  return content.split('\n').flatMap((line) => {
    // The first colon with a space parts the line: "- Ann: Note: bring tea" gives the name "Ann"
    // and the words "Note: bring tea".
    const colon = line.indexOf(': ')
    return colon < 0 ? [] : [{ name: line.slice(0, colon).replace(/^- /, ''), said: line.slice(colon + 2) }]
  })
}

/** People's words are quoted as they are, never as markup. */
const plain = (words: string) => words.replaceAll(/[\\`*_[\]#|~]/g, '\\$&')
const bullet = ({ name, said }: Entry) => `- **${plain(name)}:** ${plain(said)}`
const listOr = (entries: readonly Entry[], none: string) =>
  entries.slice(0, MAX_POINTS).map(bullet).join('\n') || none

/** Sorts messages so that the most discussed subjects come first. */
function rankBySubjects(entries: readonly Entry[], chat: readonly Entry[]): Entry[] {
  // If "tea" occurs three times in the chat and "sugar" once, a message with both weighs 4. The
  // set in `weigh` counts a word once for each message, so repeating it brings no gain.
  const counts = new Map<string, number>()
  for (const word of chat.flatMap(({ said }) => subjectsOf(said)))
    counts.set(word, (counts.get(word) ?? 0) + 1)
  const weigh = ({ said }: Entry) =>
    [...new Set(subjectsOf(said))].reduce((sum, word) => sum + (counts.get(word) ?? 0), 0)
  // Messages with the same words, apart from upper and lower case, become one: it keeps the place
  // of the first and the name of the last. Sorting is stable, so equal weights stay in that order.
  return [...new Map(entries.map((entry) => [entry.said.toLowerCase(), entry])).values()]
    .map((entry) => ({ entry, weight: weigh(entry) }))
    .toSorted((one, other) => other.weight - one.weight)
    .map(({ entry }) => entry)
}

/**
 * A tie is 'Mixed' if there were any such messages, such as 2 and 2, and 'Neutral' at 0 and 0.
 */
function moodOf(pleased: number, displeased: number): string {
  if (pleased > displeased) return 'Positive'
  if (pleased < displeased) return 'Concerned'
  return pleased ? 'Mixed' : 'Neutral'
}

function describeMood(chat: readonly Entry[]): string {
  // Counts messages, not words. "Great, but the sound is broken" counts on both sides, so the two
  // numbers can add up to more than the chat has.
  const count = (words: RegExp) => chat.filter(({ said }) => words.test(said)).length
  const [pleased, displeased] = [count(PLEASED), count(DISPLEASED)]
  return `${moodOf(pleased, displeased)}: ${pleased} pleased and ${displeased} critical, of ${chat.length} in all.`
}

function summarizeChat(chat: readonly Entry[]): string {
  // A question mark anywhere makes a message a question, so each message is either a question or a
  // point. Follow-ups are chosen separately and can repeat one of these.
  const questions = chat.filter(({ said }) => said.includes('?'))
  const followUps = chat.filter(({ said }) => FOLLOW_UP.test(said))
  const points = chat.filter(({ said }) => !said.includes('?'))
  return [
    `### Key discussion points\n${listOr(rankBySubjects(points, chat), 'Only questions have been asked.')}`,
    `### Frequently asked questions\n${listOr(rankBySubjects(questions, chat), 'Nobody has asked anything.')}`,
    `### Action items and follow-ups\n${listOr(followUps, 'None were named.')}`,
    `### Overall sentiment\n${describeMood(chat)}`,
  ].join('\n\n')
}

/**
 * The question is read only behind the roster's closing tag, so a line of the same form before it
 * isn't taken for the question. The checks go from summary to people to subjects: "Recap who is
 * here" gets a summary.
 */
function answerAboutRoom(prompt: string): string {
  // Reads only as much as the Studio sends, because each word is searched for in the whole chat.
  const question =
    /^User question: (.{0,2000})/m.exec(prompt.split('</untrusted-attendee-roster>')[1] ?? '')?.[1] ?? ''
  const chat = readFenced(prompt, 'chat-transcript')
  if (/summar|recap|catch me up|\bmiss|resum/i.test(question))
    return chat.length > 0 ? summarizeChat(chat) : 'Nothing has been written in the chat yet.'
  if (/\bwho('s| is| are)|how many|attendees|participants/i.test(question)) {
    const people = readFenced(prompt, 'attendee-roster')
    return `In the room now (${people.length}):\n${people.map(bullet).join('\n')}`
  }
  const subjects = [...new Set(subjectsOf(question))]
    .filter((word) => !QUESTION_WORDS.has(word))
    .slice(0, MAX_SUBJECTS)
  // Finds subjects inside longer words too, so "record" also finds "recording". Without any
  // subject, nothing is found and the room details are next.
  const found = chat.filter(({ said }) => {
    const words = said.toLowerCase()
    return subjects.some((word) => words.includes(word))
  })
  // The last five matches are taken, because `listOr` alone would keep the oldest.
  if (found.length > 0) return `This is what the chat says about it:\n${listOr(found.slice(-MAX_POINTS), '')}`
  if (/\b(this|the) (room|meeting|webinar|session)\b/i.test(question))
    return listOr(readFenced(prompt, 'room-details'), '')
  return "I can't find that in this room's chat or details. The host may know."
}

/** Answers the Studio's room assistant and chat summary from the lines of their prompts. Returns null for any other prompt. */
export function answerAboutRoomChat(prompt: string): string | null {
  // The roster is checked first, because the room assistant's prompt is read for a chat transcript
  // too.
  if (prompt.includes('<untrusted-attendee-roster>')) return answerAboutRoom(prompt)
  return prompt.startsWith('Analyze the chat') ? summarizeChat(readFenced(prompt, 'chat-transcript')) : null
}
