/*
 * Checks the rules that stand in for a language model when presets are designed, varied or
 * reviewed. Each test passes a prompt and a schema to `answerModelRequest`, which picks the rule
 * by the schema's fields, and compares the parsed answer. Prompts consist of labelled lines, and
 * the rules read nothing else in them.
 */
import { expect, it } from 'vitest'
import { answerModelRequest } from '../../services/integrations/answerModelRequest'

/**
 * The schemas give mostly empty definitions, because the names of the fields are enough to choose
 * a rule.
 */
const ask = (prompt: string, properties: object) =>
  answerModelRequest(prompt, { type: 'object', properties }).parsed
const SOURCE = 'Name: Town hall\nCategory: webinar\nLayout: gallery\nCore features: {"recording":false}'

// "auctions" would match the first row of the categories if the whole prompt were searched. `chat:
// false` comes from the podcast defaults, since the request does not mention chat.
it("designs a preset by the host's words, not by the instructions around them", () =>
  expect(
    ask('A platform for auctions.\nRequest: "My weekly podcast"', { core_features: {}, reasoning: {} }),
  ).toMatchObject({ category: 'podcast', core_features: { recording: true, chat: false } }))

// The word "event" matches no category, so the first wish falls back to a meeting, while "launch"
// leads to an event.
it('designs a show for a muted crowd only for a launch or a festival, not for every event', () => {
  const designFor = (wish: string) => ask(`Request: "${wish}"`, { core_features: {}, reasoning: {} })
  const casual = designFor('A casual open mic event where anyone can request to speak')
  expect(casual).toMatchObject({ category: 'meeting', advanced_settings: { mute_on_entry: false } })
  expect(designFor('A high-energy product launch event')).toMatchObject({ category: 'event' })
})

it.each([
  'A rehearsal for eight actors, recorded, with a waiting room and no chat or captions',
  'Un ensayo grabado, con sala de espera, sin chat y sin subtítulos',
  'Um ensaio gravado, com sala de espera, sem chat e sem legendas',
])('switches on what the host asks for, and off what they want to do without: %s', (wish) => {
  // In the English wish, "no" must reach past "chat or" to switch off the captions too. Polls are
  // not mentioned and keep the meeting default.
  expect(ask(`Request: "${wish}"`, { core_features: {}, reasoning: {} })).toMatchObject({
    category: 'meeting',
    core_features: { recording: true, waiting_room: true, chat: false, live_captions: false, polls: false },
  })
})

it('takes "no chat" for "in the chat" in Portuguese', () =>
  expect(
    ask('Request: "Um painel com perguntas no chat"', { core_features: {}, reasoning: {} }),
  ).toMatchObject({ core_features: { chat: true, q_and_a: true } }))

it('remixes a preset into three layouts, and leaves other variations alone', () => {
  const variationsWith = (field: string) => ({
    variations: { type: 'array', items: { type: 'object', properties: { [field]: { type: 'number' } } } },
  })
  // The layouts come from the meeting, webinar and live stream defaults, in that order.
  expect(ask(SOURCE, variationsWith('changes'))).toMatchObject({
    variations: [{ layout: 'gallery' }, { layout: 'focus' }, { layout: 'speaker_filmstrip' }],
  })
  // Variations with a `length` belong to clips, so the preset rule must not answer them.
  expect(JSON.stringify(ask(SOURCE, variationsWith('length')))).not.toContain('core_features')
})

it('suggests what is usual for the category', () =>
  expect(ask(SOURCE, { suggestions: {}, permission_suggestions: {} })).toMatchObject({
    suggestions: [
      { feature: 'recording', enabled: true },
      { feature: 'waiting_room' },
      { feature: 'q_and_a' },
    ],
    layout_suggestion: { layout: 'focus' },
    permission_suggestions: [{ setting: 'who_can_unmute', value: 'host_only' }, { setting: 'who_can_share' }],
  }))
