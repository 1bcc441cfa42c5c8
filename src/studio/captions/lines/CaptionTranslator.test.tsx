/*
 * Runs the caption translator against a pretended translation service and a fake clock. The
 * translator's tests push drafts and finals, let time pass, and compare the lines as short
 * strings. Captions go through the real mergeCaptionLine, so the order and number of lines are
 * tested too. The last test calls translateText directly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { recordOf } from '@protocol/fields'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { mergeCaptionLine, type CaptionSegment } from './captionLines'
import { CaptionTranslator, type CaptionSegmentInput } from './CaptionTranslator'
import { pauseAskedFor, translateText } from './translateText'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Even 0 ms lets pending promises settle, so an answer without delay has arrived afterwards.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/**
 * A test can change takesMs and refuses midway, since the service reads them for each request. A
 * pretended translation is the target language and the text, such as "es:a".
 */
function readAlong(captionLanguage: string) {
  const service = { takesMs: 0, refuses: null as (() => Response) | null, asked: [] as unknown[] }
  fakeApi({
    'POST /translate': async ({ body }) => {
      const { text, targetLang } = recordOf(body)
      service.asked.push(text)
      if (service.takesMs) await new Promise((resolve) => setTimeout(resolve, service.takesMs))
      return service.refuses?.() ?? { translation: `${String(targetLang)}:${String(text)}` }
    },
  })
  let lines: CaptionSegment[] = []
  const translator = new CaptionTranslator({
    captionLanguage,
    onCaption: (line) => (lines = mergeCaptionLine(lines, line)),
  })
  const push =
    (isFinal: boolean) =>
    (text: string, more: Partial<CaptionSegmentInput> = {}) =>
      translator.pushSegment({ text, isFinal, seq: 1, speakerUid: '7', detectedLanguage: 'en-US', ...more })
  // A mark ends each line: "." for a final, "…" for a draft, "!" where the speaker's words stand
  // in for a failed translation.
  const shown = () =>
    lines.map(({ text, isFinal, translationFailed }) => {
      const mark = isFinal ? '.' : '…'
      return text + (translationFailed ? '!' : mark)
    })
  return { service, translator, draft: push(false), final: push(true), shown }
}

it("shows words in the reader's language at once, and translates those of no known language or another script", async () => {
  // The first draft shows without a pass, as it needs no request. "hallo" comes without a
  // language, and "привет" is labelled English but isn't in Latin script, so just these two are
  // asked for.
  const { service, draft, final, shown } = readAlong('en')
  draft('good')
  expect(shown()).toEqual(['good…'])
  final('good   morning')
  final('hallo', { seq: 2, detectedLanguage: null })
  final('привет', { seq: 3 })
  await pass()
  expect(shown()).toEqual(['good morning.', 'en:hallo.', 'en:привет.'])
  expect(service.asked).toEqual(['hallo', 'привет'])
})

it('paces drafts of all sentences together, and gives each speaker their turn', async () => {
  const { service, draft, shown } = readAlong('es')
  draft('a')
  await pass(100)
  draft('a b')
  draft('x', { seq: 2 })
  await pass(499)
  expect([service.asked, shown()]).toEqual([['a'], ['es:a…']])
  for (let word = 0; word < 30; word++) {
    draft(`a b ${word}`)
    if (word % 3 === 0) draft(`x ${word}`, { seq: 2 })
    await pass(100)
  }
  // The first letter tells which sentence a request was for. After the opening "a" either may come
  // next, but then they must take strict turns.
  const turns = service.asked.map((text) => String(text).charAt(0)).join('')
  expect(turns).toMatch(/^a(ax){2,}a?$|^a(xa){2,}x?$/)
})

it('shows a long sentence while it is said, however slow its translation is, and never goes back', async () => {
  const { service, draft, final, shown } = readAlong('es')
  service.takesMs = 1_000
  const words = Array.from({ length: 60 }, (_, index) => `w${index}`)
  const seen: number[] = []
  const look = () => seen.push(Number(/\d+(?=[.…]$)/.exec(shown().join())?.[0] ?? -1))
  for (let count = 1; count <= words.length; count++) {
    draft(words.slice(0, count).join(' '))
    await pass(100)
    look()
  }
  // w0 is asked for at 0 ms and answered at 1,000 ms, which is the tenth look, index 9.
  expect(seen.indexOf(0), 'a second after the first word').toBe(9)
  expect(seen.at(-1)).toBeGreaterThan(40)
  final(words.join(' '))
  for (let tenth = 0; tenth < 20; tenth++) {
    await pass(100)
    look()
  }
  expect(seen).toEqual(seen.toSorted((one, other) => one - other))
  expect(shown()).toEqual([`es:${words.join(' ')}.`])
})

it('keeps the translation of a draft whose final words are no others, when theirs fails', async () => {
  const { service, draft, final, shown } = readAlong('es')
  draft('good morning')
  await pass()
  service.refuses = () => refusal(503)
  final('Good morning.')
  await pass()
  final('Bye.', { seq: 2 })
  await pass()
  // "Good morning." differs from the translated draft just in its capital and full stop, so that
  // translation stands. "Bye." had no draft to fall back on.
  expect(shown()).toEqual(['es:good morning.', 'Bye.!'])
})

it("pauses drafts when the service asks for it, never finals, and falls back to the speaker's words", async () => {
  const { service, draft, final, shown } = readAlong('es')
  service.refuses = () => refusal(429, {}, { 'Retry-After': '30' })
  draft('a')
  await pass(1_000)
  draft('a b')
  await pass(2_000)
  final('a b c')
  await pass()
  // The draft "a b" is still waiting out the 30 seconds when the final comes. The final is asked
  // for at once and takes its place.
  expect([service.asked, shown()]).toEqual([['a', 'a b c'], ['a b c!']])
})

it.each([
  ['en', ''],
  ['es', 'es:'],
])(
  'shows a sentence once in %s, though it goes on after the backstop and a draft follows its final',
  async (language, mark) => {
    const { draft, final, shown } = readAlong(language)
    draft('we')
    await pass(4_000)
    expect(shown()).toEqual([`${mark}we.`])
    // The backstop has made the line final, so the longer sentence replaces it and keeps the full
    // stop.
    draft('we decided')
    await pass(600)
    expect(shown()).toEqual([`${mark}we decided.`])
    final('we decided it')
    draft('we dec')
    await pass(5_000)
    expect(shown()).toEqual([`${mark}we decided it.`])
  },
)

it('shows what waits for its translation in a new language, and nothing after the stop', async () => {
  const { service, translator, final, shown } = readAlong('es')
  service.takesMs = 100
  final('hello')
  await pass(10)
  final('friends', { seq: 2 })
  // The Spanish answer to "hello" comes at 100 ms, is dropped, and the French one arrives at 200
  // ms. "friends" is asked for again right here, as the last finished sentence.
  translator.updateCaptionLanguage('fr')
  await pass(300)
  final('bye', { seq: 3 })
  translator.stop()
  await pass(200)
  expect(shown()).toEqual(['fr:hello.', 'fr:friends.'])
})

it('puts a late line where it was said, fills one line without sentence ids, and keeps ten lines', async () => {
  const { service, draft, final, shown } = readAlong('en')
  service.takesMs = 500
  final('hola', { detectedLanguage: 'es' })
  await pass(100)
  draft('one', { seq: null })
  final('one two', { seq: null })
  draft('three', { seq: null })
  await pass(500)
  // "hola" is answered last, yet stands first. Without ids, "one two" fills the line of "one"
  // because that sentence was still open; its final lets "three" begin a new one.
  expect(shown()).toEqual(['en:hola.', 'one two.', 'three…'])
  for (let seq = 10; seq < 30; seq++) final('more', { seq })
  const others = Array<string>(8).fill('more.')
  expect(shown(), 'whoever talks on stays beside the newest').toEqual([...others, 'three…', 'more.'])
})

// The pause after a 429 is capped: 600 seconds become 120,000 ms, and without the header it is
// 5,000 ms. A blank translation counts as a failure.
it.each([
  [refusal(429, {}, { 'Retry-After': '600' }), { status: 429 }, 120_000],
  [refusal(429), { status: 429 }, 5_000],
  [refusal(503, { error: 'Back soon' }), { status: 503, message: 'Back soon' }, 0],
  [refusal(500, { error: 'Stack trace' }), { message: 'Translation service unavailable' }, 0],
  [{ translation: ' ' }, { message: 'Translation service unavailable' }, 0],
])('tells a busy translation service from a broken one (%#)', async (answer, error, pauseMs) => {
  fakeApi({ 'POST /translate': () => answer })
  const failure: unknown = await translateText('hello', 'auto', 'es').catch((thrown: unknown) => thrown)
  expect(failure).toMatchObject(error)
  expect(pauseAskedFor(failure)).toBe(pauseMs)
})
