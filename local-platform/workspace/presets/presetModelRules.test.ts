import { expect, it } from 'vitest'
import { answerModelRequest } from '../../services/integrations/answerModelRequest'

const ask = (prompt: string, properties: object) =>
  answerModelRequest(prompt, { type: 'object', properties }).parsed
const SOURCE = 'Name: Town hall\nCategory: webinar\nLayout: gallery\nCore features: {"recording":false}'

it("designs a preset by the host's words, not by the instructions around them", () =>
  expect(
    ask('A platform for auctions.\nRequest: "My weekly podcast"', { core_features: {}, reasoning: {} }),
  ).toMatchObject({ category: 'podcast', core_features: { recording: true, chat: false } }))

it('remixes a preset into three layouts, and leaves other variations alone', () => {
  const variationsWith = (field: string) => ({
    variations: { type: 'array', items: { type: 'object', properties: { [field]: { type: 'number' } } } },
  })
  expect(ask(SOURCE, variationsWith('changes'))).toMatchObject({
    variations: [{ layout: 'gallery' }, { layout: 'focus' }, { layout: 'speaker_filmstrip' }],
  })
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
