import { afterEach, describe, expect, test, vi } from 'vitest'
import { publicElement } from '@protocol/elementViews'
import { recordOf, textOf } from '@protocol/fields'
import { fakeApiAnswer, refusal, type SentRequest } from '@/lib/testing/fakeApi'
import type { WendroRequest } from '../wendroRequest'
import { generateWendroElement } from './generateWendroElement'

afterEach(() => vi.unstubAllGlobals())

const modelSays = (answer: object) => fakeApiAnswer({ response: JSON.stringify(answer) })
const promptOf = ([sent]: SentRequest[]) => textOf(recordOf(sent?.body).prompt)
const POSTER = { name: 'Poster', type: 'image', file_url: 'https://files.example/a1.png' }
const LETTER = { name: 'Letter', type: 'document', file_url: 'https://files.example/a2.docx' }

describe('without the model', () => {
  test.each<[WendroRequest, object]>([
    [
      { intent: 'show', sourceAsset: POSTER },
      { type: 'image', name: 'Poster' },
    ],
    [
      { intent: 'show', prompt: 'example.com/big_day.mp4' },
      { type: 'video', name: 'Big Day' },
    ],
    [{ type: 'timer', prompt: 'stopwatch' }, { data: { timer_type: 'countup' } }],
    [
      { type: 'browser', prompt: 'http://www.example.com' },
      { name: 'example.com', data: { url: 'https://www.example.com/' } },
    ],
    [
      { type: 'browser', prompt: 'Show them (example.com/Mercury_(planet)).' },
      { data: { url: 'https://example.com/Mercury_(planet)' } },
    ],
    [
      { type: 'file', prompt: 'example.com/a.pdf' },
      { type: 'image', data: { isPdf: true, imageUrl: '' } },
    ],
    [{ type: 'sfx', prompt: 'example.com/a.webm' }, { type: 'sound_effect' }],
    [{ type: 'prompter', prompt: ' One\n\n  two ' }, { data: { content: ' One\n\n  two ' } }],
    [{ type: 'prompter', prompt: 'Teleprompter: Good evening.' }, { data: { content: 'Good evening.' } }],
    [
      { type: 'contract', sourceAsset: POSTER },
      { data: { mode: 'static', content: '', file_name: 'Poster' } },
    ],
  ])('%j is built', async (request, draft) => {
    const sent = modelSays({})
    expect(await generateWendroElement(request)).toMatchObject(draft)
    expect(sent).toEqual([])
  })

  test.each<[WendroRequest, string]>([
    [{ prompt: '  ' }, 'Add a prompt, URL, or account file first'],
    [{ intent: 'ask', sourceAsset: POSTER }, 'Choose a matching category'],
    [{ intent: 'show', prompt: 'www.example.com' }, 'Choose Image, Video'],
    [{ type: 'video', prompt: 'example.com/a.mp3' }, 'Choose a source link that matches'],
    [{ type: 'qr', prompt: 'https://ann:secret@example.com' }, 'Add the link you want people to scan.'],
    [{ type: 'slides', prompt: 'the roadmap' }, 'Slides need a PDF URL'],
    [{ type: 'slides', prompt: 'example.com/plan.pptx' }, 'Upload PowerPoint or Keynote files'],
    [{ intent: 'show', sourceAsset: LETTER }, 'Unsupported file type.'],
  ])('%j is refused', async (request, message) => {
    await expect(generateWendroElement(request)).rejects.toMatchObject({
      code: 'WENDRO_INPUT',
      message: expect.stringContaining(message),
    })
  })
})

describe('with the model', () => {
  test('a long script is only sampled for its kind, and kept whole', async () => {
    const script = `${'a '.repeat(3_000)}MIDDLE${' b'.repeat(1_500)}`
    const sent = modelSays({ type: 'prompter', source_url_index: -1 })
    expect((await generateWendroElement({ prompt: script, intent: 'show' })).data.content).toBe(script)
    expect(promptOf(sent)).toMatch(/\[script continues\][^]*\nNone\n[^]*CLASSIFICATION ONLY/)
    expect(promptOf(sent)).not.toContain('MIDDLE')
    expect(sent[0]?.body).toMatchObject({
      max_tokens: 2_048,
      response_json_schema: { required: ['type', 'source_url_index'] },
    })
  })

  test('it names a link by its number, and an e-mail address is none', async () => {
    const prompt = 'Code for example.com/a, not first.last@mail.example'
    const sent = modelSays({ type: 'qr' })
    expect((await generateWendroElement({ prompt })).data.url).toBe('https://example.com/a')
    expect(promptOf(sent)).toContain('[0] https://example.com/a\nReturn')
    modelSays({ type: 'qr_code', source_url_index: -1 })
    await expect(generateWendroElement({ prompt })).rejects.toThrow('Add the link')
  })

  test('only a lead form has a prescribed shape', async () => {
    const sent = modelSays({ type: 'poll' })
    await generateWendroElement({ prompt: 'Tea?', intent: 'ask' })
    expect(recordOf(sent[0]?.body).response_json_schema).toMatchObject({
      oneOf: [
        { properties: { type: { enum: ['lead_capture'] }, data: { required: ['formConfig'] } } },
        { properties: { type: { enum: ['poll', 'spin_wheel', 'leaderboard'] } } },
      ],
    })
  })

  test.each<[Response | object, string]>([
    [refusal(403), 'You do not have access'],
    [refusal(429), 'Please wait a few minutes'],
    [refusal(500, { code: 'LLM_UNAVAILABLE' }), 'AI features are currently unavailable.'],
    [{ response: '{"type": "po' }, 'Wendro could not create'],
    [{ response: '{"type": "Poll"}' }, 'Wendro could not create'],
    [{ response: '{"type": "timer"}' }, 'Wendro could not create'],
  ])('failure %# is told in words', async (answer, message) => {
    fakeApiAnswer(answer)
    await expect(generateWendroElement({ prompt: 'Tea?', intent: 'ask' })).rejects.toMatchObject({
      code: 'WENDRO_INPUT',
      message: expect.stringContaining(message),
      status: answer instanceof Response ? answer.status : undefined,
    })
  })

  test('a lost connection says that the prompt is kept', async () => {
    fakeApiAnswer(() => Promise.reject(new TypeError('Failed to fetch')))
    await expect(generateWendroElement({ prompt: 'Tea?' })).rejects.toThrow('Your prompt is still here.')
  })

  test('a brand kit colors what the request left open', async () => {
    const context = {
      brandKit: { id: 'k', colors: { primary: '#111111', accent: '#222222', secondary: '#ffffff' } },
    }
    const colorOf = async (data: object) => {
      modelSays({ type: 'cta', data })
      return recordOf((await generateWendroElement({ prompt: 'Sale', context })).data.background).color
    }
    expect([await colorOf({}), await colorOf({ backgroundColor: '#c81e1e' })]).toEqual(['#222222', '#c81e1e'])
    const code = await generateWendroElement({ type: 'qr', prompt: 'example.com', context })
    expect(textOf(code.data.qrColor)).toMatch(/^#[0-7]/)
    for (const type of ['auction', 'checkout']) {
      modelSays({ type, data: {} })
      const { data } = await generateWendroElement({ prompt: 'A signed jersey', context })
      expect(data.branding, type).toMatchObject({ primaryColor: '#111111' })
    }
  })
})

test('guests do not get the request that an element was made from', () => {
  const data = { text: 'Hi', wendro_prompt: 'reserve $200' }
  for (const type of ['auction', 'talking_point'])
    expect(publicElement({ id: '1', type, name: '', data }).data).toEqual({ text: 'Hi' })
})
